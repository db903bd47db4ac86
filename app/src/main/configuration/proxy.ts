import http from 'node:http'

/** Requests to this machine itself, as at the end of a sign-in, would lead nowhere from a proxy. */
const THIS_MACHINE = 'localhost,127.0.0.1,::1'

/** Node passes over the proxy that the environment names, and a company's network may have no other way out. */
export function goThroughProxy(env: NodeJS.ProcessEnv = process.env): void {
  const [http_proxy, https_proxy] = ['http_proxy', 'https_proxy'].map((name) => env[name] || env[name.toUpperCase()])
  if (!http_proxy && !https_proxy) return
  const no_proxy = [THIS_MACHINE, env.no_proxy || env.NO_PROXY].filter(Boolean).join()
  try {
    http.setGlobalProxyFromEnv({ http_proxy: withScheme(http_proxy), https_proxy: withScheme(https_proxy), no_proxy })
  } catch {
    // The address may hold a password, so it is not told.
    console.warn('[config] HTTP_PROXY or HTTPS_PROXY holds no address of a proxy, so all requests go without one')
  }
}

/** Many write "proxy.example:8080", which other programs take. */
function withScheme(address: string | undefined): string | undefined {
  return address && !address.includes('://') ? `http://${address}` : address
}
