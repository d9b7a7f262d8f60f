import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import { defineConfig, loadEnv, type Plugin } from 'vite'
import { contentPolicyPlugin } from './tools/contentPolicy.ts'
import { FIRST_SCREEN_CHUNKS, firstScreenPlugin } from './tools/firstScreenScript.ts'

const here = (path: string): string => fileURLToPath(new URL(path, import.meta.url))

export const alias = { '@': here('./client'), '@shared': here('./src/shared') }

/** Every browser is served by axios's XHR adapter. Its other one would only add to the first screen. */
const withoutFetchAdapter: Plugin = {
  name: 'rovuze-without-fetch-adapter',
  apply: 'build',
  enforce: 'pre',
  load: {
    filter: { id: /\/axios\/lib\/adapters\/fetch\.js$/ },
    handler: () => 'export const getFetch = () => false, isFetchAdapter = getFetch',
  },
}

/** Statuses are compared as numbers here, so axios's table of their names is left out as well. */
const withoutStatusNames: Plugin = {
  name: 'rovuze-without-status-names',
  apply: 'build',
  enforce: 'pre',
  load: {
    filter: { id: /\/axios\/lib\/helpers\/HttpStatusCode\.js$/ },
    handler: () => 'export default undefined',
  },
}

/**
 * Element Plus's icons are one module, so the toasts' few would bring all that its later controls use into
 * the first script. With a copy of their own, they bring only these.
 */
const toastIconsApart: Plugin = {
  name: 'rovuze-toast-icons-apart',
  apply: 'build',
  enforce: 'pre',
  resolveId: {
    filter: { id: /^@element-plus\/icons-vue$/ },
    async handler(id, importer) {
      if (!importer?.endsWith('icon.mjs')) return null
      const icons = await this.resolve(id, importer)
      return icons && { ...icons, id: `${icons.id}?toasts` }
    },
  },
}

const MAKES_LINK = 'const link = document.createElement("link");'

/**
 * Apart from the newest Chromium, browsers never ask again for a module that they once failed to get. A part of the
 * client that met a bad moment of the line would be lost for as long as the page lives, so its files are fetched
 * before the import. This helper lies in the entry, which need not be fetched.
 */
const fetchBeforeImport: Plugin = {
  name: 'rovuze-fetch-before-import',
  apply: 'build',
  transform: {
    filter: { id: /vite\/preload-helper/ },
    handler(code) {
      if (!code.includes(MAKES_LINK)) this.error('The helper that loads parts of the client has changed.')
      return code.replace(
        MAKES_LINK,
        `if (!isCss && dep.href !== import.meta.url)
          return fetch(dep.href)
            .then((answer) =>
              // A page in its place, such as a network's sign-in, would be remembered as well.
              /javascript/.test(answer.headers.get("content-type")) ? answer.arrayBuffer() : Promise.reject())
            .catch(() => Promise.reject(new TypeError("Failed to fetch " + dep.href)));
        ${MAKES_LINK}`,
      )
    },
  },
}

export default defineConfig(({ mode }) => {
  const env = { ...loadEnv(mode, here('.'), 'VITE_'), ...process.env }
  return {
    root: here('./client'),
    publicDir: here('./client/public'),
    envDir: here('.'),
    cacheDir: here('./.cache/vite'),
    plugins: [
      vue(),
      withoutFetchAdapter,
      withoutStatusNames,
      toastIconsApart,
      fetchBeforeImport,
      firstScreenPlugin(),
      contentPolicyPlugin(env),
    ],
    resolve: { alias },
    // No component here or among the controls that we use is written with options.
    define: { __VUE_OPTIONS_API__: false },
    server: { host: '127.0.0.1', port: 8000, strictPort: true },
    worker: { format: 'es' },
    build: {
      outDir: here('./dist/client'),
      emptyOutDir: true,
      target: 'es2022',
      // Worklet and worker must stay files of their own: the page's policy refuses data: scripts.
      assetsInlineLimit: 0,
      modulePreload: {
        polyfill: false,
        // A file that imports no other would be left out.
        resolveDependencies: (file, files, { hostType }) =>
          hostType === 'js' ? [...new Set([file, ...files])] : files,
      },
      rolldownOptions: {
        output: {
          codeSplitting: { groups: FIRST_SCREEN_CHUNKS },
          // The first script lists hundreds of later files, so their names are kept short.
          chunkFileNames: 'assets/[hash:7].js',
          assetFileNames: ({ names }) =>
            names[0]?.endsWith('.css') ? 'assets/[hash:7].css' : 'assets/[name]-[hash][extname]',
        },
      },
    },
  }
})
