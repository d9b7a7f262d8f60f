/** Glyphs that only the administration shows, drawn like the kit's. They stay out of the first script. */
export const organisationGlyphs = {
  dashboard:
    '<rect x="3" y="3" width="5.75" height="7.5" rx="1.5"/><rect x="11.25" y="3" width="5.75" height="4" rx="1.5"/><rect x="11.25" y="9.5" width="5.75" height="7.5" rx="1.5"/><rect x="3" y="13" width="5.75" height="4" rx="1.5"/>',
  banknote:
    '<rect x="2.25" y="4.75" width="15.5" height="10.5" rx="2"/><circle cx="10" cy="10" r="2.25"/><path d="M5.25 10h.01M14.75 10h.01"/>',
  calendar:
    '<rect x="3" y="4.25" width="14" height="12.75" rx="2"/><path d="M6.75 2.5v3M13.25 2.5v3M3 8h14M7.5 12.5l1.75 1.75 3.25-3.5"/>',
  knowledge:
    '<path d="M6 17.25v-3.4A6.1 6.1 0 1 1 15.5 8.2l1.4 2.8-1.4.6v1.9a1.5 1.5 0 0 1-1.5 1.5h-1.5v2.25"/><path d="M9.4 6c.3 1.7.9 2.3 2.6 2.6-1.7.3-2.3.9-2.6 2.6-.3-1.7-.9-2.3-2.6-2.6C8.5 8.3 9.1 7.7 9.4 6z"/>',
  'shield-check':
    '<path d="M10 2.75l6 2.1v4.9c0 3.5-2.4 6.2-6 7.5-3.6-1.3-6-4-6-7.5v-4.9z"/><path d="M7.5 9.9l1.8 1.8 3.3-3.6"/>',
  support:
    '<path d="M3.75 11V9.25a6.25 6.25 0 0 1 12.5 0V11M16 14.25c0 1.9-1.7 3-4.75 3"/><rect x="2.75" y="10" width="3.5" height="4.75" rx="1.5"/><rect x="13.75" y="10" width="3.5" height="4.75" rx="1.5"/>',
  gear: '<circle cx="10" cy="10" r="2.4"/><path d="M8.6 2.75h2.8l.45 2.05 1.7 1 2-.65 1.4 2.45L15.4 9v2l1.55 1.4-1.4 2.45-2-.65-1.7 1-.45 2.05H8.6l-.45-2.05-1.7-1-2 .65-1.4-2.45L4.6 11V9L3.05 7.6l1.4-2.45 2 .65 1.7-1z"/>',
  wallet:
    '<path d="M14.5 6.25V5a1.5 1.5 0 0 0-1.5-1.5H4.75A1.75 1.75 0 0 0 3 5.25v9.25a2 2 0 0 0 2 2h10a2 2 0 0 0 2-2V8.75a2 2 0 0 0-2-2H4.75A1.6 1.6 0 0 1 3 5.25M13.5 11.6h.01"/>',
  menu: '<path d="M3.5 5.5h13M3.5 10h13M3.5 14.5h13"/>',
  limit: '<circle cx="10" cy="11" r="6.25"/><path d="M10 7.75V11l2 1.5M8 2.25h4"/>',
  lock: '<rect x="4" y="8.5" width="12" height="8.5" rx="2"/><path d="M6.75 8.5V6.25a3.25 3.25 0 0 1 6.5 0V8.5M10 12v1.5"/>',
  upload: '<path d="M10 13V3.25M5.75 7.25L10 3l4.25 4.25M4 16.75h12"/>',
} as const

/**
 * The names come from the object's keys, so a glyph that is added or removed there changes this
 * type too, and a misspelt name fails the type check. A key with a hyphen, such as 'shield-check',
 * is a member like the others. Each name stands for the inside of an svg element, not for a whole
 * one: whoever draws it must supply the element around it, with its view box. The shapes lie
 * between 2 and 18 on both axes and set neither fill nor stroke, so these too must come from
 * outside.
 */
export type OrganisationGlyph = keyof typeof organisationGlyphs
