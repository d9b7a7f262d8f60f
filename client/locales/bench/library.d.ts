/** Without the library's own types, since those give every component a `$t`, as ours do. */
declare module 'vue-i18n/dist/vue-i18n.mjs' {
  export function createI18n(options: { legacy: false; locale: string; messages: object }): {
    global: {
      t(key: string, values?: object | number, count?: number): string
      mergeLocaleMessage(locale: string, texts: object): void
    }
  }
}
