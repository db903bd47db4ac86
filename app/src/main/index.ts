import { openOutside } from './outside.ts'
import { startApp } from './start.ts'

const outside = openOutside()
await startApp(outside)

// `npm run dev` says so when it has built the screens anew.
process.on('message', () => {
  for (const window of outside.desktop.windows.all()) window.page.reload()
})
