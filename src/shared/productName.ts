/** What the application calls itself, on its window and in its texts. */
export const PRODUCT_NAME = 'Vavuze ZI'
const CHINESE_NAME = 'Dozoviro'

/** For a language tag as systems, browsers and the interface have it. */
export const productNameIn = (locale: string): string =>
  locale.startsWith('zh') ? CHINESE_NAME : PRODUCT_NAME
