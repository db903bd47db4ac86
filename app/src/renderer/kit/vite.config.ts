import { everydayMail } from '@tolvane/testkit/mail/everyday-mail.ts'
import { threadViews } from '@tolvane/testkit/mail/thread-views.ts'
import { defineConfig } from 'vite'

const NAME = 'everyday-threads'

/** Mail is read where Node is. The page gets what the application's own window gets. */
export default defineConfig({
  cacheDir: '../../../../node_modules/.vite', // one in `app` makes `attachment-reader.window.test.ts` fail
  build: { chunkSizeWarningLimit: 5000 }, // nobody downloads this page
  plugins: [
    {
      name: NAME,
      resolveId: (id) => (id === NAME ? `\0${NAME}` : null),
      load: async (id) =>
        id === `\0${NAME}` ? `export default ${JSON.stringify(await threadViews(everydayMail))}` : null,
    },
  ],
})
