/** A folder's glyph and colour. The service stores both as one text: "pillar|#51C0FF". */
import { iconSprite } from '@/kit/icons/sprite'

/** In the order in which the form offers them, drawn on the 20-unit grid of the kit's glyphs. */
const GLYPHS = {
  'folder-outline': iconSprite.folder,
  'currency-usd':
    '<path d="M10 2.5v15M13.5 6.75C13.25 5.25 12 4.5 10 4.5S6.5 5.5 6.5 7.1c0 3.7 7.25 1.8 7.25 5.7 0 1.7-1.6 2.7-3.75 2.7s-3.5-.9-3.75-2.5"/>',
  'bookmark-outline': '<path d="M5 17V4.5A1.5 1.5 0 0 1 6.5 3h7A1.5 1.5 0 0 1 15 4.5V17l-5-3.25z"/>',
  'school-outline': '<path d="M2 7.75L10 3.75l8 4-8 4zM5.25 9.5v4.25c2.5 2.75 7 2.75 9.5 0V9.5M18 7.75v5"/>',
  'pencil-outline': iconSprite.edit,
  'movie-open-outline':
    '<path d="M3.25 9h13.5v6.25a1.5 1.5 0 0 1-1.5 1.5H4.75a1.5 1.5 0 0 1-1.5-1.5zM3.25 9L2.6 5.9l13.1-2.8.65 3.1zM6.25 5.15L8.5 7.85M11 4.15l2.25 2.7"/>',
  xml: '<path d="M6 6.25L2.25 10 6 13.75M14 6.25L17.75 10 14 13.75M11.4 4L8.6 16"/>',
  'food-drumstick-outline':
    '<path d="M7.25 9.75c0-3.75 2.25-7 5.5-7a4.5 4.5 0 0 1 4.5 4.5c0 3.25-3.25 5.5-7 5.5zM8.75 11.25L5.75 14.25M5.75 14.25a1.6 1.6 0 1 0-1.5 1.5 1.6 1.6 0 1 0 1.5-1.5z"/>',
  'food-hot-dog':
    '<rect x="2" y="8" width="16" height="4" rx="2"/><path d="M4 8a3.25 3.25 0 0 1 3.25-3.25h5.5A3.25 3.25 0 0 1 16 8M4 12a3.25 3.25 0 0 0 3.25 3.25h5.5A3.25 3.25 0 0 0 16 12"/>',
  'tennis-ball-outline':
    '<circle cx="10" cy="10" r="7.25"/><path d="M2.8 9.25A6.5 6.5 0 0 0 9.25 2.8M17.2 10.75a6.5 6.5 0 0 0-6.45 6.45"/>',
  'puzzle-outline':
    '<path d="M3 6h3.75a2.2 2.2 0 1 1 3.5 0H14v3.75a2.2 2.2 0 1 1 0 3.5V17H3v-3.75a2.2 2.2 0 1 0 0-3.5z"/>',
  'presentation-play':
    '<path d="M2.5 3.5h15M3.75 3.5v8.25a1.5 1.5 0 0 0 1.5 1.5h9.5a1.5 1.5 0 0 0 1.5-1.5V3.5M8 13.25L6.75 17M12 13.25L13.25 17M8.75 6.5v3.75l3-1.875z"/>',
  pillar: '<path d="M4 3h12l-1.25 3h-9.5zM4 17h12M6.5 6v11M10 8.5v6M13.5 6v11"/>',
  'piggy-bank-outline':
    '<path d="M13 5.5L15 4v3l1.25 2h1.5v3.25L15.75 13 14.5 16.5h-2.25L12 15H8.5l-.25 1.5H6l-1.25-3A4.75 4.75 0 0 1 7.75 5.5zM8 8h2.75M13.5 9.25h.01"/>',
  'pine-tree-variant-outline': '<path d="M10 2.5l4.25 6h-2l4 6H3.75l4-6h-2zM10 14.5v3.25"/>',
  'palette-outline':
    '<path d="M10 2.75a7.25 7.25 0 0 0 0 14.5c2.5 0 .25-4 3-4h1.25c2 0 3-1.5 3-3.5 0-3.85-3.25-7-7.25-7z"/><g class="solid"><circle cx="6.25" cy="10" r="1.1"/><circle cx="8.25" cy="6.5" r="1.1"/><circle cx="12.5" cy="7" r="1.1"/></g>',
  'lock-outline':
    '<rect x="4" y="8.5" width="12" height="8.5" rx="1.75"/><path d="M6.75 8.5V6.25a3.25 3.25 0 0 1 6.5 0V8.5M10 12v1.5"/>',
  'lamp-outline': '<path d="M7 3h6l3 8H4zM10 11v6M6.5 17h7"/>',
  'keyboard-outline':
    '<rect x="2.25" y="4.75" width="15.5" height="10.5" rx="2"/><path d="M5.5 8.25h.01M8.5 8.25h.01M11.5 8.25h.01M14.5 8.25h.01M6.75 12h6.5"/>',
  'hexagon-multiple-outline':
    '<path d="M10 2.25l3.5 2v4l-3.5 2-3.5-2v-4zM6.5 8.25l-3.5 2v4l3.5 2 3.5-2v-4M13.5 8.25l3.5 2v4l-3.5 2-3.5-2"/>',
  'gamepad-variant-outline':
    '<path d="M6.5 5h7a3.75 3.75 0 0 1 3.7 3.2l.6 4.5a2.3 2.3 0 0 1-4.1 1.7L12.5 13h-5l-1.2 1.4a2.3 2.3 0 0 1-4.1-1.7l.6-4.5A3.75 3.75 0 0 1 6.5 5zM5.5 9h3M7 7.5v3M12.25 9.75h.01M14 8.25h.01"/>',
  'flower-tulip-outline':
    '<path d="M6 3.5l2.25 1.75L10 2.75l1.75 2.5L14 3.5v3.25a4 4 0 0 1-8 0zM10 10.75v6.75M10 17.5c-3.25 0-5.5-1.75-5.75-4.75M10 17.5c3.25 0 5.5-1.75 5.75-4.75"/>',
  'flask-empty-outline':
    '<path d="M7 3h6M8 3v4.75l-4.1 7A1.5 1.5 0 0 0 5.2 17h9.6a1.5 1.5 0 0 0 1.3-2.25l-4.1-7V3"/>',
  'compass-outline':
    '<circle cx="10" cy="10" r="7.25"/><path d="M13.25 6.75L11.4 11.4l-4.65 1.85L8.6 8.6z"/>',
  'cards-heart-outline':
    '<path d="M10 16.5C5.5 13.25 2.75 10.75 2.75 7.6A3.75 3.75 0 0 1 10 6.25a3.75 3.75 0 0 1 7.25 1.35c0 3.15-2.75 5.65-7.25 8.9z"/>',
  'camera-outline':
    '<path d="M4.25 6h2l1.25-2h5l1.25 2h2a1.75 1.75 0 0 1 1.75 1.75v6.5A1.75 1.75 0 0 1 15.75 16H4.25a1.75 1.75 0 0 1-1.75-1.75v-6.5A1.75 1.75 0 0 1 4.25 6z"/><circle cx="10" cy="10.75" r="2.6"/>',
  'airballoon-outline':
    '<path d="M8 14C5.75 12 4.5 10 4.5 7.75a5.5 5.25 0 0 1 11 0c0 2.25-1.25 4.25-3.5 6.25zM9 14C7.25 9 7 5 10 2.5c3 2.5 2.75 6.5 1 11.5M8.5 17.25h3"/>',
} as const

export type FolderIconKey = keyof typeof GLYPHS
export const FOLDER_ICONS = Object.keys(GLYPHS) as FolderIconKey[]

export const FOLDER_COLORS = [
  { name: 'black', value: '#181818' },
  { name: 'red', value: '#FF5E5E' },
  { name: 'blue', value: '#51C0FF' },
  { name: 'purple', value: '#8B5CF6' },
  { name: 'green', value: '#10A957' },
] as const

const DEFAULT_COLOR = FOLDER_COLORS[0].value

export function parseFolderIcon(stored?: string | null): { key: FolderIconKey; color: string } {
  const [key, color] = (stored ?? '').split('|')
  return {
    key: FOLDER_ICONS.find((known) => known === key) ?? 'folder-outline',
    color: FOLDER_COLORS.find(({ value }) => value === color?.toUpperCase())?.value ?? DEFAULT_COLOR,
  }
}

export const formatFolderIcon = (key: FolderIconKey, color: string): string => `${key}|${color}`

export const folderIconGlyph = (stored?: string): string => GLYPHS[parseFolderIcon(stored).key]

/** Black follows the theme. */
export function folderIconColor(stored?: string): string {
  const { color } = parseFolderIcon(stored)
  return color === DEFAULT_COLOR ? 'var(--rv-text)' : color
}
