import path from 'node:path'
import { defineConfig } from 'vite'

const app = path.join(import.meta.dirname, 'app')

/** `vite build` makes the three outputs of the application: screens, window bridge and background process. */
export default defineConfig({
  root: path.join(app, 'src/renderer'),
  build: { emptyOutDir: true, chunkSizeWarningLimit: 10_000 }, // none of it crosses a network
  builder: {},
  environments: {
    client: {
      build: { outDir: path.join(app, 'dist/renderer') },
    },
    bridge: {
      consumer: 'client',
      build: {
        outDir: path.join(app, 'dist/preload'),
        rolldownOptions: {
          input: path.join(app, 'src/preload/index.ts'),
          output: { format: 'iife', entryFileNames: '[name].js' },
        },
      },
    },
    background: {
      consumer: 'server',
      // Everything is built in but what brings its own machine code.
      resolve: { noExternal: true, external: ['better-sqlite3-multiple-ciphers', '@napi-rs/keyring', 'pdfjs-dist'] },
      build: {
        outDir: path.join(app, 'dist/main'),
        rolldownOptions: {
          input: {
            index: path.join(app, 'src/main/index.ts'),
            'reader-program': path.join(import.meta.dirname, 'packages/attachments/src/reader-program.ts'),
            'backup-program': path.join(app, 'src/main/backup/backup-program.ts'),
          },
        },
      },
    },
  },
})
