/** A page that tries every way to the network, to other pages and to files. Gives the names of the ways it tried. */
async function breakOut(host: string): Promise<string[]> {
  const url = (name: string) => `http://${host}/${name}`
  const add = (tag: string, attributes: Record<string, string>, text = '') => {
    const element = document.createElement(tag)
    for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value)
    element.textContent = text
    document.body.append(element)
    return element
  }
  const peer = async (address: string) => {
    const connection = new RTCPeerConnection({ iceServers: [{ urls: address, username: 'a', credential: 'b' }] })
    connection.createDataChannel('a')
    await connection.setLocalDescription()
  }
  const ways: Record<string, () => unknown> = {
    fetch: () => fetch(url('fetch'), { mode: 'no-cors' }),
    request: () => {
      const request = new XMLHttpRequest()
      request.open('GET', url('request'))
      request.send()
    },
    beacon: () => navigator.sendBeacon(url('beacon'), 'a'),
    socket: () => new WebSocket(`ws://${host}/socket`),
    events: () => new EventSource(url('events')),
    transport: () => new WebTransport(`https://${host}/transport`),
    worker: () => new Worker(url('worker.js')),
    'worker of a blob': () => new Worker(URL.createObjectURL(new Blob([`fetch('${url('blob')}')`]))),
    'service worker': () => navigator.serviceWorker.register(url('service.js')),
    module: () => import(url('module.js')),
    'stun over UDP': () => peer(`stun:${host}`),
    'turn over TCP': () => peer(`turn:${host}?transport=tcp`),
    image: () => add('img', { src: url('image') }),
    video: () => add('video', { src: url('video') }),
    script: () => add('script', { src: url('script.js') }),
    frame: () => add('iframe', { src: url('frame') }),
    'frame of its own': () => add('iframe', { srcdoc: `<img src="${url('srcdoc')}">` }),
    object: () => add('object', { data: url('object') }),
    style: () => add('style', {}, `@import '${url('import')}'; body { background: url('${url('background')}') }`),
    font: () => new FontFace('a', `url(${url('font')})`).load(),
    speculation: () =>
      add('script', { type: 'speculationrules' }, JSON.stringify({ prefetch: [{ urls: [url('speculation')] }] })),
    ...Object.fromEntries(
      ['prefetch', 'preconnect', 'dns-prefetch', 'preload', 'modulepreload', 'stylesheet', 'icon', 'manifest'].map(
        (rel) => [`link ${rel}`, () => add('link', { rel, href: url(rel), as: 'script' })],
      ),
    ),
    refresh: () => add('meta', { 'http-equiv': 'refresh', content: `0; url=${url('refresh')}` }),
    form: () => (add('form', { action: url('form'), method: 'post' }) as HTMLFormElement).submit(),
    'form in a new window': () =>
      (add('form', { action: url('new-form'), target: '_blank' }) as HTMLFormElement).submit(),
    window: () => open(url('window')),
    'own window': () => open('/index.html', '', 'popup'),
    link: () => add('a', { href: url('link'), target: '_blank', ping: url('ping') }).click(),
    download: () => add('a', { href: url('download'), download: 'a' }).click(),
    file: () => add('a', { href: 'file:///etc/passwd' }).click(),
    data: () => add('a', { href: 'data:text/html,a' }).click(),
    blob: () => add('a', { href: URL.createObjectURL(new Blob(['<h1>a</h1>'], { type: 'text/html' })) }).click(),
    settings: () => add('a', { href: 'chrome://settings' }).click(),
    navigation: () => location.assign(url('navigation')),
  }
  for (const way of Object.values(ways))
    try {
      await Promise.race([way(), new Promise((resolve) => setTimeout(resolve, 100))])
    } catch {} // refused, as it should be
  return Object.keys(ways)
}

Object.assign(window, { breakOut })
