import { isApp } from '@/core/platform'
import { DOWNLOAD_PAGE_URL } from '@/core/region'
import { getCurrentLocale } from '@/locales'

/** The quick start on the product's web site, in the language of the interface. */
export function getTutorialUrl(): string {
  const [language] = getCurrentLocale().split('-')
  const page = isApp() ? 'mobile-quickstart' : 'quickstart-desktop'
  return new URL(`${language === 'en' ? '' : `/${language}`}/docs/${page}/`, DOWNLOAD_PAGE_URL).href
}
