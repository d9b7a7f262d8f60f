/** All glyphs on a 20-unit grid, as the inside of an svg element. */
export const iconSprite = {
  'arrow-down': '<path d="M10 3.5v13M5 11.5l5 5 5-5"/>',
  'arrow-right': '<path d="M3.5 10h13M11.5 5l5 5-5 5"/>',
  assistant:
    '<path d="M9 3.25c.7 4 2.25 5.55 6.25 6.25-4 .7-5.55 2.25-6.25 6.25-.7-4-2.25-5.55-6.25-6.25 4-.7 5.55-2.25 6.25-6.25z"/><path d="M15.75 13.5v3.5M14 15.25h3.5"/>',
  'assistant-off':
    '<path d="M10 3c.8 4.5 2.5 6.2 7 7-4.5.8-6.2 2.5-7 7-.8-4.5-2.5-6.2-7-7 4.5-.8 6.2-2.5 7-7zM3.5 3.5l13 13"/>',
  back: '<path d="M12.5 4.5L7 10l5.5 5.5"/>',
  bin: '<path d="M3.75 5.5h12.5M7.5 5.5V3.25h5V5.5M5.25 5.5l.7 10a1.5 1.5 0 0 0 1.5 1.35h5.1a1.5 1.5 0 0 0 1.5-1.35l.7-10"/>',
  call: '<path d="M4.7 3.25h1.9l1.5 3.5-1.65 1.5a9.2 9.2 0 0 0 5.3 5.3l1.5-1.65 3.5 1.5v1.9a1.7 1.7 0 0 1-1.9 1.7C8.7 16.3 3.7 11.3 3 5.15a1.7 1.7 0 0 1 1.7-1.9z"/>',
  check: '<path d="M4.25 10.5l3.75 3.75 7.75-8.25"/>',
  'chevron-down': '<path d="M5 7.5l5 5 5-5"/>',
  'chevron-right': '<path d="M7.5 5l5 5-5 5"/>',
  chevrons: '<path d="M6.5 7.75L10 4.25l3.5 3.5M6.5 12.25L10 15.75l3.5-3.5"/>',
  close: '<path d="M5 5l10 10M15 5L5 15"/>',
  computer: '<rect x="2.75" y="3.75" width="14.5" height="9.75" rx="2"/><path d="M7 16.75h6M10 13.5v3.25"/>',
  copy: '<rect x="7" y="7" width="10" height="10" rx="2"/><path d="M13 7V5a2 2 0 0 0-2-2H5a2 2 0 0 0-2 2v6a2 2 0 0 0 2 2h2"/>',
  done: '<circle cx="10" cy="10" r="7.25"/><path d="M6.75 10.25l2.25 2.25 4.25-4.75"/>',
  download: '<path d="M10 3v9.75M5.75 8.75L10 13l4.25-4.25M4 16.75h12"/>',
  edit: '<path d="M3.75 16.25l.6-3.25 8.9-8.9a1.7 1.7 0 0 1 2.4 0l.25.25a1.7 1.7 0 0 1 0 2.4L7 15.65zM11.5 5.9l2.6 2.6"/>',
  external: '<path d="M6.5 5h8.5v8.5M15 5l-9.5 9.5"/>',
  flip: '<path d="M3.75 8a6.6 6.6 0 0 1 12.3-.75M16.25 3.5v4h-4M16.25 12a6.6 6.6 0 0 1-12.3.75M3.75 16.5v-4h4"/>',
  folder:
    '<path d="M2.75 6.25A1.75 1.75 0 0 1 4.5 4.5h3l2 2h6a1.75 1.75 0 0 1 1.75 1.75v5.5a1.75 1.75 0 0 1-1.75 1.75h-11a1.75 1.75 0 0 1-1.75-1.75z"/>',
  'hang-up':
    '<path transform="rotate(135 10 10) translate(1.2 -1.2)" d="M4.7 3.25h1.9l1.5 3.5-1.65 1.5a9.2 9.2 0 0 0 5.3 5.3l1.5-1.65 3.5 1.5v1.9a1.7 1.7 0 0 1-1.9 1.7C8.7 16.3 3.7 11.3 3 5.15a1.7 1.7 0 0 1 1.7-1.9z"/>',
  help: '<circle cx="10" cy="10" r="7.25"/><path d="M8 8a2 2 0 1 1 2.9 1.8c-.6.3-.9.7-.9 1.4M10 13.75h.01"/>',
  info: '<circle cx="10" cy="10" r="7.25"/><path d="M10 9.25v4.25M10 6.5h.01"/>',
  language:
    '<circle cx="10" cy="10" r="7.25"/><ellipse cx="10" cy="10" rx="3.25" ry="7.25"/><path d="M2.75 10h14.5"/>',
  mail: '<rect x="2.75" y="4.5" width="14.5" height="11" rx="2"/><path d="M3.25 6l6.75 5 6.75-5"/>',
  mic: '<rect x="7.25" y="2.5" width="5.5" height="9.5" rx="2.75"/><path d="M4.25 9.75a5.75 5.75 0 0 0 11.5 0M10 15.5v2"/>',
  'mic-off':
    '<rect x="7.25" y="2.5" width="5.5" height="9.5" rx="2.75"/><path d="M4.25 9.75a5.75 5.75 0 0 0 11.5 0M10 15.5v2M3.5 3.5l13 13"/>',
  minus: '<path d="M4 10h12"/>',
  more: '<g class="solid"><circle cx="4.5" cy="10" r="1.4"/><circle cx="10" cy="10" r="1.4"/><circle cx="15.5" cy="10" r="1.4"/></g>',
  'panel-one': '<rect x="2.75" y="4" width="14.5" height="12" rx="2"/>',
  'panel-split': '<rect x="2.75" y="4" width="14.5" height="12" rx="2"/><path d="M2.75 10h14.5"/>',
  'panel-two': '<rect x="2.75" y="4" width="14.5" height="12" rx="2"/><path d="M10 4v12"/>',
  pause:
    '<g class="solid"><rect x="5.25" y="4" width="3.25" height="12" rx="1"/><rect x="11.5" y="4" width="3.25" height="12" rx="1"/></g>',
  people:
    '<circle cx="7.5" cy="7" r="2.75"/><path d="M2.5 16c.5-2.7 2.3-4 5-4s4.5 1.3 5 4M12.75 4.4a2.75 2.75 0 0 1 0 5.2M14.5 12.25c1.7.55 2.7 1.8 3 3.75"/>',
  person: '<circle cx="10" cy="6.75" r="3.25"/><path d="M3.75 16.75c.7-3 3-4.5 6.25-4.5s5.55 1.5 6.25 4.5"/>',
  pin: '<path d="M6.75 3h6.5M7.75 3v5L5.25 11.25h9.5L12.25 8V3M10 11.25V17"/>',
  'pin-on':
    '<path fill="currentColor" d="M7.75 3v5L5.25 11.25h9.5L12.25 8V3z"/><path d="M6.75 3h6.5M10 11.25V17"/>',
  play: '<path class="solid" d="M6 4.3v11.4c0 .8.8 1.2 1.5.9l9-5.7c.6-.4.6-1.3 0-1.7l-9-5.8C6.8 3.1 6 3.5 6 4.3z"/>',
  plus: '<path d="M10 4v12M4 10h12"/>',
  present:
    '<path d="M2.5 3.75h15M4 3.75v7.5A1.5 1.5 0 0 0 5.5 12.75h9a1.5 1.5 0 0 0 1.5-1.5v-7.5M10 12.75v1.75M6.5 17l3.5-2.5 3.5 2.5"/>',
  receipt: '<path d="M5 2.75h10v14.5l-2.5-1.5-2.5 1.5-2.5-1.5L5 17.25zM7.75 6.75h4.5M7.75 10h4.5"/>',
  record:
    '<path d="M5.75 2.75h5.75l3.75 3.75v9.25a1.5 1.5 0 0 1-1.5 1.5h-8a1.5 1.5 0 0 1-1.5-1.5V4.25a1.5 1.5 0 0 1 1.5-1.5zM7.25 10h5M7.25 13.25h5"/>',
  reload: '<path d="M16.5 10a6.5 6.5 0 1 1-2-4.7M16.5 2.75V6.25H13"/>',
  scan: '<path d="M3 7V5a2 2 0 0 1 2-2h2M13 3h2a2 2 0 0 1 2 2v2M17 13v2a2 2 0 0 1-2 2h-2M7 17H5a2 2 0 0 1-2-2v-2M5.5 10h9"/>',
  search: '<circle cx="8.75" cy="8.75" r="5.5"/><path d="M12.75 12.75L17 17"/>',
  select: '<path d="M2.75 6.25l1.5 1.5 3-3M2.75 13.75l1.5 1.5 3-3M10.5 6.25H17M10.5 13.75H17"/>',
  share:
    '<path d="M10 12.25V3M6.5 6.25L10 2.75l3.5 3.5M4 10.5v4.75a1.5 1.5 0 0 0 1.5 1.5h9a1.5 1.5 0 0 0 1.5-1.5V10.5"/>',
  shield: '<path d="M10 2.75l6.25 2.25v4.5c0 3.75-2.5 6.4-6.25 7.75-3.75-1.35-6.25-4-6.25-7.75V5z"/>',
  'skip-back':
    '<path d="M3.2 8.3A7.25 7.25 0 1 1 3.5 13.5M2.75 4.5v4h4"/><path stroke-width="1.1" d="M7.9 8.9l.9-.6v4.4M13.1 8.3h-2l-.25 1.9c1.2-.4 2.4.1 2.4 1.2 0 1.4-1.6 1.7-2.5.9"/>',
  'skip-forward':
    '<path d="M16.8 8.3A7.25 7.25 0 1 0 16.5 13.5M17.25 4.5v4h-4"/><path stroke-width="1.1" d="M6.7 8.9l.9-.6v4.4M11.9 8.3h-2l-.25 1.9c1.2-.4 2.4.1 2.4 1.2 0 1.4-1.6 1.7-2.5.9"/>',
  sliders:
    '<path d="M3 6.25h7.25M14.75 6.25H17M3 13.75h2.25M9.75 13.75H17"/><circle cx="12.5" cy="6.25" r="2.25"/><circle cx="7.5" cy="13.75" r="2.25"/>',
  sound: '<path d="M3 8.5v3M6.5 5.75v8.5M10 3v14M13.5 6.5v7M17 8.5v3"/>',
  'sound-off': '<path d="M3 7.75v4.5h2.75L9.75 15.5v-11L5.75 7.75z"/><path d="M13 8l4 4M17 8l-4 4"/>',
  'sound-on':
    '<path d="M3 7.75v4.5h2.75L9.75 15.5v-11L5.75 7.75z"/><path d="M12.75 7.5a3.6 3.6 0 0 1 0 5M15 5a7.1 7.1 0 0 1 0 10"/>',
  'sound-off-many':
    '<path d="M3 7.75v4.5h2.75L9.75 15.5v-11L5.75 7.75z"/><path d="M13 5.5l4 4M17 5.5l-4 4"/><g class="solid"><circle cx="12.75" cy="14.75" r=".95"/><circle cx="15.5" cy="14.75" r=".95"/><circle cx="18.25" cy="14.75" r=".95"/></g>',
  'sound-on-many':
    '<path d="M3 7.75v4.5h2.75L9.75 15.5v-11L5.75 7.75z"/><path d="M12.5 6a3 3 0 0 1 0 4.25M14.75 4a6.2 6.2 0 0 1 .75 7.25"/><g class="solid"><circle cx="12.75" cy="14.75" r=".95"/><circle cx="15.5" cy="14.75" r=".95"/><circle cx="18.25" cy="14.75" r=".95"/></g>',
  star: '<path d="M10 3L12.06 7.57L17.04 8.11L13.33 11.48L14.35 16.39L10 13.9L5.65 16.39L6.67 11.48L2.96 8.11L7.94 7.57z"/>',
  'star-on':
    '<path class="solid" d="M10 2.5L12.23 7.33L17.51 7.96L13.61 11.57L14.64 16.79L10 14.2L5.36 16.79L6.39 11.57L2.49 7.96L7.77 7.33z"/>',
  stop: '<rect class="solid" x="4.75" y="4.75" width="10.5" height="10.5" rx="2"/>',
  storage:
    '<rect x="3" y="3.75" width="14" height="5.25" rx="1.5"/><rect x="3" y="11" width="14" height="5.25" rx="1.5"/><path d="M6 6.375h.01M6 13.625h.01"/>',
  'text-both':
    '<rect x="2.75" y="4" width="14.5" height="12" rx="2"/><path class="solid" d="M5.5 6.5h9V9.25h-9zM5.5 10.75h9V13.5h-9z"/>',
  'text-larger': '<path d="M3 15.25L7.25 5l4.25 10.25M4.5 11.75h5.5M14 10h4M16 8v4"/>',
  'text-original':
    '<rect x="2.75" y="4" width="14.5" height="12" rx="2"/><path class="solid" d="M5.5 6.5h9V9.25h-9z"/>',
  'text-smaller': '<path d="M3 15.25L7.25 5l4.25 10.25M4.5 11.75h5.5M14 10h4"/>',
  'text-translation':
    '<rect x="2.75" y="4" width="14.5" height="12" rx="2"/><path class="solid" d="M5.5 10.75h9V13.5h-9z"/>',
  theme: '<circle cx="10" cy="10" r="7"/><path class="solid" d="M10 3a7 7 0 0 1 0 14z"/>',
  translate:
    '<path d="M4.5 3h6.25a1.75 1.75 0 0 1 1.75 1.75v3.5A1.75 1.75 0 0 1 10.75 10H7.25L4.75 12v-2H4.5a1.75 1.75 0 0 1-1.75-1.75v-3.5A1.75 1.75 0 0 1 4.5 3zM15.25 7.25h.25A1.75 1.75 0 0 1 17.25 9v3.75a1.75 1.75 0 0 1-1.75 1.75h-.25v2.25l-2.75-2.25H9.75A1.75 1.75 0 0 1 8 12.85"/>',
  'two-way': '<path d="M3.5 6.75h12M12.5 3.75l3 3-3 3M16.5 13.25h-12M7.5 10.25l-3 3 3 3"/>',
  undo: '<path d="M7.25 4L3.5 7.75l3.75 3.75"/><path d="M3.5 7.75h8.75a4.25 4.25 0 0 1 0 8.5H8"/>',
  usage: '<path d="M4.25 15a7.25 7.25 0 1 1 11.5 0M10 11.25l3-3.75"/>',
  warning:
    '<path d="M8.7 3.7a1.5 1.5 0 0 1 2.6 0l6 10.55a1.5 1.5 0 0 1-1.3 2.25H4a1.5 1.5 0 0 1-1.3-2.25zM10 7.75v3.75M10 13.9h.01"/>',
  window:
    '<rect x="2.75" y="4" width="14.5" height="12" rx="2"/><rect class="solid" x="9.75" y="9.5" width="5.25" height="4.25" rx="1"/>',
} as const

/**
 * Derived from the table's keys, so a new entry becomes a usable name at once, and removing or
 * renaming one makes each typed use of the old name fail to compile. Both the map of parsed nodes
 * and the lookup in `draw` go by this name, and the lookup has no fallback: a string cast to this
 * type without an entry would reach `innerHTML` as undefined and be drawn as that word. States of
 * one icon are separate names, such as `mic` and `mic-off`, so switching state changes the
 * directive's value, which is what makes it draw again.
 */
export type IconName = keyof typeof iconSprite
