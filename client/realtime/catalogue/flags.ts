/**
 * A small flag for each language: PNG pictures of 51 by 51 pixels, in a file of their own that is fetched
 * when a flag is first asked for. Whoever reads a flag in a template or a computed value gets it on arrival.
 */
import { shallowRef } from 'vue'
import type { CatalogLanguage } from './catalog'
import { isTraditionalChineseAlias } from './languageCodes'
import { getRealtimeCatalog } from './snapshot'

/** Shown for a language without a picture, and in place of a picture that can't be loaded. */
export const GLOBE_FLAG_IMAGE = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="24" height="24" viewBox="0 0 24 24">' +
    '<circle cx="12" cy="12" r="11" fill="#e6e8eb"/>' +
    '<path d="M1 12h22M12 1v22" stroke="#b4bac2" stroke-width="1.5"/></svg>',
)}`

const FLAG_CODES =
  'zh en ja ko de fr ru it es yue pt ar nl pl sv da no fi hu cs sk bg hr sr ro lt lv et el tr he th vi id ms tl ' +
  'af sq eu ca cy be uk mk bs gl kk az fa ur pa gu ta te kn ml mr bn hi sw sl'

const pictures = shallowRef<Readonly<Record<string, string>>>({})
let loading: Promise<void> | undefined

/** Fetches the pictures ahead of the first picker. Never fails: languages then keep the placeholder. */
export function loadLanguageFlags(): Promise<void> {
  loading ??= import('./flagPictures.json').then(
    (file) => {
      pictures.value = file.default
    },
    (error: unknown) => {
      loading = undefined
      console.warn('[Languages] the flag pictures could not be loaded', error)
    },
  )
  return loading
}

/** Language code to picture, in the order of the table. The placeholder stands for what has not arrived yet. */
export const LANGUAGE_FLAG_IMAGES: Readonly<Record<string, string | undefined>> = Object.defineProperties(
  {},
  Object.fromEntries(
    FLAG_CODES.split(' ').map((code) => [code, { enumerable: true, get: () => readFlag(code) }]),
  ),
)

function readFlag(code: string): string {
  void loadLanguageFlags()
  const picture = pictures.value[code === 'yue' ? 'zh' : code]
  return picture ? `data:image/png;base64,${picture}` : GLOBE_FLAG_IMAGE
}

export function getBuiltInLanguageFlag(code: string): string | undefined {
  const key = isTraditionalChineseAlias(code) ? 'zh' : code
  return Object.hasOwn(LANGUAGE_FLAG_IMAGES, key) ? LANGUAGE_FLAG_IMAGES[key] : undefined
}

export function findCatalogLanguage(code: string): CatalogLanguage | undefined {
  return getRealtimeCatalog().languages?.find((language) => language.code === code)
}

export function getLanguageFlagUrl(code: string): string {
  const language = findCatalogLanguage(code)
  return language?.iconUrl || getBuiltInLanguageFlag(language?.iconKey || code) || GLOBE_FLAG_IMAGE
}

/** For the error event of a flag picture. A placeholder that fails itself is left alone. */
export function onFlagImageError(event: Event): void {
  const image = event.target
  if (image instanceof HTMLImageElement && image.src !== GLOBE_FLAG_IMAGE) image.src = GLOBE_FLAG_IMAGE
}
