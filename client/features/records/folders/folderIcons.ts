/** A folder's glyph and colour. The service stores both as one text: "pillar|#51C0FF". */
import {
  mdiAirballoonOutline,
  mdiBookmarkOutline,
  mdiCameraOutline,
  mdiCardsHeartOutline,
  mdiCompassOutline,
  mdiCurrencyUsd,
  mdiFlaskEmptyOutline,
  mdiFlowerTulipOutline,
  mdiFolderOutline,
  mdiFoodDrumstickOutline,
  mdiFoodHotDog,
  mdiGamepadVariantOutline,
  mdiHexagonMultipleOutline,
  mdiKeyboardOutline,
  mdiLampOutline,
  mdiLockOutline,
  mdiMovieOpenOutline,
  mdiPaletteOutline,
  mdiPencilOutline,
  mdiPiggyBankOutline,
  mdiPillar,
  mdiPineTreeVariantOutline,
  mdiPresentationPlay,
  mdiPuzzleOutline,
  mdiSchoolOutline,
  mdiTennisBallOutline,
  mdiXml,
} from '@mdi/js'

/** Path data on a grid of 24 units, in the order in which the form offers them. */
const GLYPHS = {
  'folder-outline': mdiFolderOutline,
  'currency-usd': mdiCurrencyUsd,
  'bookmark-outline': mdiBookmarkOutline,
  'school-outline': mdiSchoolOutline,
  'pencil-outline': mdiPencilOutline,
  'movie-open-outline': mdiMovieOpenOutline,
  xml: mdiXml,
  'food-drumstick-outline': mdiFoodDrumstickOutline,
  'food-hot-dog': mdiFoodHotDog,
  'tennis-ball-outline': mdiTennisBallOutline,
  'puzzle-outline': mdiPuzzleOutline,
  'presentation-play': mdiPresentationPlay,
  pillar: mdiPillar,
  'piggy-bank-outline': mdiPiggyBankOutline,
  'pine-tree-variant-outline': mdiPineTreeVariantOutline,
  'palette-outline': mdiPaletteOutline,
  'lock-outline': mdiLockOutline,
  'lamp-outline': mdiLampOutline,
  'keyboard-outline': mdiKeyboardOutline,
  'hexagon-multiple-outline': mdiHexagonMultipleOutline,
  'gamepad-variant-outline': mdiGamepadVariantOutline,
  'flower-tulip-outline': mdiFlowerTulipOutline,
  'flask-empty-outline': mdiFlaskEmptyOutline,
  'compass-outline': mdiCompassOutline,
  'cards-heart-outline': mdiCardsHeartOutline,
  'camera-outline': mdiCameraOutline,
  'airballoon-outline': mdiAirballoonOutline,
} as const

export type FolderIconKey = keyof typeof GLYPHS
/**
 * `Object.keys` keeps the order of the table, so moving an entry there moves it in this list. It
 * returns plain strings, hence the cast.
 */
export const FOLDER_ICONS = Object.keys(GLYPHS) as FolderIconKey[]

/**
 * The values must be in upper case: `parseFolderIcon` raises the stored colour before comparing,
 * so a lower-case entry would never match.
 */
export const FOLDER_COLORS = [
  { name: 'black', value: '#181818' },
  { name: 'red', value: '#FF5E5E' },
  { name: 'blue', value: '#51C0FF' },
  { name: 'purple', value: '#8B5CF6' },
  { name: 'green', value: '#10A957' },
] as const

/**
 * Tied to the first entry. Another colour put there would become the fallback and also the one
 * that follows the theme.
 */
const DEFAULT_COLOR = FOLDER_COLORS[0].value

/**
 * Reads any text without failing, and each part falls back by itself: "pillar|#8b5cf6|more" gives
 * pillar and "#8B5CF6" and ignores the rest, while "pillar" alone gives pillar in black.
 */
export function parseFolderIcon(stored?: string | null): { key: FolderIconKey; color: string } {
  const [key, color] = (stored ?? '').split('|')
  // Both parts are looked up in the lists. Indexing `GLYPHS` with the stored key would also find
  // inherited names such as "constructor".
  return {
    key: FOLDER_ICONS.find((known) => known === key) ?? 'folder-outline',
    color: FOLDER_COLORS.find(({ value }) => value === color?.toUpperCase())?.value ?? DEFAULT_COLOR,
  }
}

/**
 * The colour isn't checked here; one outside `FOLDER_COLORS` is read back as black.
 */
export const formatFolderIcon = (key: FolderIconKey, color: string): string => `${key}|${color}`

/**
 * An unknown or absent key yields the plain folder, so there is always a path to draw.
 */
export const folderIconGlyph = (stored?: string): string => GLYPHS[parseFolderIcon(stored).key]

/** Black follows the theme. */
export function folderIconColor(stored?: string): string {
  const { color } = parseFolderIcon(stored)
  // Absent and unknown colours arrive here as the default too, so they follow the theme as well.
  return color === DEFAULT_COLOR ? 'var(--rv-text)' : color
}
