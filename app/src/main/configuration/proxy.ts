import http from 'node:http'

/** Requests to this machine itself, as at the end of a sign-in, would lead nowhere from a proxy. */
const THIS_MACHINE = ['localhost', '127.0.0.1', '::1']

/**
 * Node passes over the proxy that the environment names, and a company's network may have no other way out. The names are
 * written back as all programs take them, for others read them too: the library that signs in to Google, the models' clients.
 */
export function goThroughProxy(env: NodeJS.ProcessEnv = process.env): void {
  const named = ['HTTPS_PROXY', 'https_proxy', 'HTTP_PROXY', 'http_proxy'].filter((name) => env[name])
  if (named.length === 0) return
  for (const name of named) env[name] = withScheme(env[name] ?? '')
  const direct = (env.no_proxy || env.NO_PROXY || '').split(',')
  env.NO_PROXY = [...new Set([...THIS_MACHINE, ...direct])].filter(Boolean).join()
  env.no_proxy = env.NO_PROXY
  try {
    http.setGlobalProxyFromEnv(env)
  } catch {
    // The address may hold a password, so it is not told.
    console.warn('[config] HTTP_PROXY or HTTPS_PROXY holds no address of a proxy, so all requests go without one')
    for (const name of named) delete env[name]
  }
}

/** Many write "proxy.example:8080". */
function withScheme(address: string): string {
  return address.includes('://') ? address : `http://${address}`
}
