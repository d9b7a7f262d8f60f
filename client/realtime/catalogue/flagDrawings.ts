/**
 * The flags, drawn from a few shapes on a square of 51 by 51. They are pictograms for a row of a
 * list, not official drawings: coats of arms are reduced to what can be told apart at 20 pixels.
 */

const SIZE = 51
/**
 * 25.5. Many path strings below write 25.5 and 51 as plain numbers, so a change of `SIZE` alone
 * would not move them.
 */
const CENTRE = SIZE / 2

const rect = (x: number, y: number, width: number, height: number, fill: string): string =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" fill="${fill}"/>`

const circle = (x: number, y: number, radius: number, fill: string): string =>
  `<circle cx="${x}" cy="${y}" r="${radius}" fill="${fill}"/>`

const path = (d: string, fill: string): string => `<path d="${d}" fill="${fill}"/>`

/**
 * The stroke lies half on each side of the path: a width of 10 reaches 5 either way. Without a
 * fill, closed outlines stay hollow.
 */
const line = (d: string, stroke: string, width: number): string =>
  `<path d="${d}" fill="none" stroke="${stroke}" stroke-width="${width}"/>`

/**
 * Covers the whole square, so it has to come first in a drawing; later shapes paint over earlier
 * ones.
 */
const field = (fill: string): string => rect(0, 0, SIZE, SIZE, fill)

/**
 * Two decimals keep the markup short: 51 / 9 becomes 5.67.
 */
const round = (value: number): number => Math.round(value * 100) / 100

/** Stripes from left to right or top to bottom; a colour may carry its share, as in `#fff*2`. */
function stripes(direction: 'across' | 'down', colours: string): string {
  // `#fff*2` gives the colour `#fff` and the share 2; without a star the share is 1. Colours are
  // parted by exactly one space, as a second one would add an empty band.
  const bands = colours.split(' ').map((band) => {
    const [colour = '', share = '1'] = band.split('*')
    return { colour, share: Number(share) }
  })
  // The length of one share. For `#aa151b #f1bf00*2 #aa151b` the shares add up to 4, so a unit is
  // 12.75 and the bands start at 0, 12.75 and 38.25.
  const unit = SIZE / bands.reduce((sum, band) => sum + band.share, 0)
  let start = 0
  return bands
    .map(({ colour, share }) => {
      const from = round(start)
      const length = round(share * unit)
      // The sum stays unrounded so that rounding errors don't add up. Nine steps of 5.67 would end
      // at 51.03, beyond the edge.
      start += share * unit
      return direction === 'across'
        ? rect(from, 0, length, SIZE, colour)
        : rect(0, from, SIZE, length, colour)
    })
    .join('')
}

const columns = (colours: string): string => stripes('across', colours)
const rows = (colours: string): string => stripes('down', colours)

/** A star with any number of points; `inner` is the share of the radius at which the notches lie. */
function star(
  x: number,
  y: number,
  radius: number,
  fill: string,
  points = 5,
  inner = 0.38,
  turn = 0,
): string {
  // Tips and notches alternate, so five points make ten corners, 36 degrees apart.
  const corners = Array.from({ length: points * 2 }, (_, index) => {
    // Starts straight up, since y grows downwards, and goes round clockwise. `turn` is in radians:
    // 0.4 is about 23 degrees.
    const angle = (Math.PI * index) / points - Math.PI / 2 + turn
    const distance = index % 2 === 0 ? radius : radius * inner
    return `${round(x + distance * Math.cos(angle))},${round(y + distance * Math.sin(angle))}`
  })
  return `<polygon points="${corners.join(' ')}" fill="${fill}"/>`
}

/**
 * The second circle is paint, not a hole: `background` must be the colour beneath, and a star near
 * the opening must be drawn afterwards. It reaches 1.1 radii to the right of the centre, which
 * opens the crescent on that side.
 */
const crescent = (x: number, y: number, radius: number, fill: string, background: string): string =>
  circle(x, y, radius, fill) + circle(x + radius * 0.3, y, radius * 0.8, background)

/** The cross of the north: its upright stands left of the middle. */
const nordic = (background: string, ...crosses: [colour: string, width: number][]): string =>
  field(background) +
  crosses
    .map(
      ([colour, width]) =>
        rect(18 - width / 2, 0, width, SIZE, colour) + rect(0, CENTRE - width / 2, SIZE, width, colour),
    )
    .join('')

/**
 * Runs along the top, down the right side to half the height, then in two curves through the
 * bottom tip and back up the left. The minus signs also separate the numbers, so width and height
 * must be positive.
 */
const shield = (x: number, y: number, width: number, height: number, fill: string): string =>
  path(
    `M${x} ${y}h${width}v${height * 0.5}c0 ${height * 0.3}-${width * 0.3} ${height * 0.45}-${width / 2} ${height * 0.5}c-${width * 0.2}-${height * 0.05}-${width / 2}-${height * 0.2}-${width / 2}-${height * 0.5}z`,
    fill,
  )

const INDIA = rows('#ff9933 #fff #138808')

/** Languages of India have no flag of their own: the country's, with the language's code. */
const ofIndia = (code: string): string =>
  `${INDIA}<text x="25.5" y="31" font-family="Arial,Helvetica,sans-serif" font-size="15" font-weight="700" text-anchor="middle" fill="#000080">${code}</text>`

/**
 * Twelve points with notches at a fifth of the radius are thin enough to pass for spokes.
 */
const wheel = (x: number, y: number, radius: number, colour: string): string =>
  `<circle cx="${x}" cy="${y}" r="${radius}" fill="none" stroke="${colour}" stroke-width="1.4"/>${star(x, y, radius, colour, 12, 0.2)}`

/**
 * Each red line lies on a wider white one and leaves a rim: 3 on the diagonals, 3.5 on the upright
 * cross. The cross comes last because it covers the diagonals in the middle.
 */
const union = (): string =>
  field('#012169') +
  line('M0 0L51 51M51 0L0 51', '#fff', 10) +
  line('M0 0L51 51M51 0L0 51', '#c8102e', 4) +
  line('M25.5 0V51M0 25.5H51', '#fff', 17) +
  line('M25.5 0V51M0 25.5H51', '#c8102e', 10)

/** Three bars of a corner sign; a broken bar is given as 2. */
const trigram = (x: number, y: number, turn: number, bars: readonly number[]): string =>
  `<g transform="translate(${x} ${y}) rotate(${turn})">${bars
    .map((parts, index) => {
      const top = -4 + index * 3.2
      return parts === 1
        ? rect(-5, top, 10, 2, '#000')
        : rect(-5, top, 4.4, 2, '#000') + rect(0.6, top, 4.4, 2, '#000')
    })
    .join('')}</g>`

/**
 * The blue path is the lower half of the red disc, with two arcs of radius 5.5 bending the border
 * between them. Only the disc is turned by the group; each corner sign brings its own turn.
 */
const korea = (): string =>
  field('#fff') +
  `<g transform="rotate(-33 25.5 25.5)">${circle(CENTRE, CENTRE, 11, '#cd2e3a')}${path(
    'M14.5 25.5a11 11 0 0 0 22 0a5.5 5.5 0 0 0-11 0a5.5 5.5 0 0 1-11 0z',
    '#0047a0',
  )}</g>` +
  trigram(9, 11, -52, [1, 1, 1]) +
  trigram(42, 11, 52, [2, 1, 2]) +
  trigram(9, 40, 52, [1, 2, 1]) +
  trigram(42, 40, -52, [2, 2, 2])

const greece = (): string => {
  const blue = '#0d5eaf'
  // Five of the nine stripes, 28.33. The cross in it is one stripe wide, 5.67, and its level bar
  // falls on the third stripe.
  const canton = (SIZE / 9) * 5
  return (
    rows(Array.from({ length: 9 }, (_, index) => (index % 2 ? '#fff' : blue)).join(' ')) +
    rect(0, 0, round(canton), round(canton), blue) +
    line(`M${round(canton / 2)} 0V${round(canton)}M0 ${round(canton / 2)}H${round(canton)}`, '#fff', 5.67)
  )
}

/**
 * Fourteen stripes of 3.64 each; the blue corner is 29.14 high, so that it ends where the eighth
 * stripe does.
 */
const malaysia = (): string =>
  rows(Array.from({ length: 14 }, (_, index) => (index % 2 ? '#fff' : '#cc0001')).join(' ')) +
  rect(0, 0, 29, 29.14, '#010066') +
  crescent(11.5, 14.5, 8.5, '#fc0', '#010066') +
  star(20, 14.5, 6.5, '#fc0', 14, 0.5)

/**
 * Two closed triangles, one pointing up and one down, share the centre 25.5, 25.5.
 */
const israel = (): string =>
  field('#fff') +
  rect(0, 6, SIZE, 7, '#0038b8') +
  rect(0, 38, SIZE, 7, '#0038b8') +
  line('M25.5 16.5L33.3 30H17.7zM25.5 34.5L17.7 21H33.3z', '#0038b8', 2)

/**
 * The order makes the rims: green, 10 wide, leaves 3.5 of white on each side, and the black
 * triangle leaves a yellow edge. The lines start outside the square so that their blunt ends are
 * cut off.
 */
const southAfrica = (): string =>
  rows('#e03c31 #001489') +
  line('M-4 -4L25.5 25.5L-4 55M25.5 25.5H55', '#fff', 17) +
  path('M0 8L17.5 25.5L0 43z', '#ffb81c') +
  line('M-4 -4L25.5 25.5L-4 55M25.5 25.5H55', '#007749', 10) +
  path('M0 12.5L13 25.5L0 38.5z', '#000')

/**
 * After the first point each pair of numbers is a step from the previous one, so changing one pair
 * shifts the rest of the outline.
 */
const EAGLE =
  'M25.5 14l-3-4-5 1 3 2-2 3-8-4 1 4-4-1 2 4-3 1 4 2-2 3 5 0 1 3 4-2 1 4-5 5 5-1-1 4 4-2 2 5 2-5 4 2-1-4 5 1-5-5 1-4 4 2 1-3 5 0-2-3 4-2-3-1 2-4-4 1 1-4-8 4-2-3 3-2-5-1z'

const DRAGON =
  'M6 27l5-4 4 1 2-6-3-4 7 3 3-5 2 5 6-3-1 5 5-1-3 5 5 2 4-4 3 1-3 6-6 1 2 4 4 1-1 3-6-1-4-4-5 1 3 4-2 3-4-1-2-5-5 0 1 4-4 2-1-6-5-2z'

const wales = (): string => rows('#fff #00b140') + path(DRAGON, '#c8102e')

/**
 * The rays are triangles that meet in the middle. The red disc hides their tips and the smaller
 * yellow one leaves a red ring 2 wide.
 */
const macedonia = (): string =>
  field('#d20000') +
  path('M0 0h9L25.5 25.5zM51 0v0h-9L25.5 25.5zM0 51h9L25.5 25.5zM51 51h-9L25.5 25.5z', '#ffe600') +
  path('M20.5 0h10L25.5 25.5zM20.5 51h10L25.5 25.5zM0 20.5v10L25.5 25.5zM51 20.5v10L25.5 25.5z', '#ffe600') +
  circle(CENTRE, CENTRE, 9.5, '#d20000') +
  circle(CENTRE, CENTRE, 7.5, '#ffe600')

/**
 * The stars move 0.72 to the right for each unit down, nearly the slope of the yellow edge, 37 /
 * 51, so they run alongside it. The last one, centred at y 49, is cut by the border.
 */
const bosnia = (): string =>
  field('#002395') +
  path('M14 0H51V51z', '#fecb00') +
  [2, 13, 24, 35, 46].map((y) => star(y * 0.72 + 5, y + 3, 4, '#fff')).join('')

const kazakhstan = (): string =>
  field('#00afca') +
  rect(3, 0, 4, SIZE, '#fec50c') +
  star(29, 21, 12, '#fec50c', 16, 0.7) +
  line('M16 31Q22 41 29 36Q36 41 42 31', '#fec50c', 4)

/**
 * Index 5 is column 1, row 1: an even sum, so a red square at 21.5, 18. The odd cells stay white
 * only because of the rectangle beneath.
 */
const croatia = (): string =>
  rows('#ff0000 #fff #171796') +
  rect(17.5, 14, 16, 20, '#fff') +
  Array.from({ length: 20 }, (_, index) => [index % 4, Math.floor(index / 4)] as const)
    .filter(([column, row]) => (column + row) % 2 === 0)
    .map(([column, row]) => rect(17.5 + column * 4, 14 + row * 4, 4, 4, '#ff0000'))
    .join('')

/**
 * The inner shield is set in by 1.5 on all sides, which leaves the white rim.
 */
const slovakia = (): string =>
  rows('#fff #0b4ea2 #ee1c25') +
  shield(8, 12, 20, 28, '#fff') +
  shield(9.5, 13.5, 17, 25, '#ee1c25') +
  line('M18 17V32M14 21H22M12.5 26H23.5', '#fff', 2.4)

const slovenia = (): string =>
  rows('#fff #005da4 #ed1c24') +
  shield(8, 8, 15, 19, '#ed1c24') +
  shield(9, 8.5, 13, 17.5, '#005da4') +
  path('M10 21l3-4 2.5-4 2.5 4 3 4-5.5 4z', '#fff')

/**
 * The crown spans 14 to 24, centred on 19 like the shield, and ends 1 above it.
 */
const serbia = (): string =>
  rows('#c6363c #0c4076 #fff') +
  shield(11, 12, 16, 22, '#fff') +
  shield(12.5, 13.5, 13, 19, '#c6363c') +
  line('M19 16V29M14.5 21.5H23.5', '#fff', 2.6) +
  path('M14 11l1-5 2.5 3L19 5l1.5 4L23 6l1 5z', '#edb92e')

const philippines = (): string =>
  rows('#0038a8 #ce1126') +
  path('M0 0L38 25.5L0 51z', '#fff') +
  star(13, 25.5, 8, '#fcd116', 8, 0.5) +
  star(4, 7.5, 3, '#fcd116') +
  star(4, 43.5, 3, '#fcd116') +
  star(31, 25.5, 3, '#fcd116')

/**
 * The stars have a radius of 5 on a strip 9 wide, so their tips reach half a unit into the
 * stripes.
 */
const belarus = (): string =>
  rows('#c8313e*2 #4aa657') +
  rect(0, 0, 9, SIZE, '#fff') +
  [4, 15, 26, 37, 48].map((y) => star(4.5, y, 5, '#c8313e', 4, 0.5)).join('')

/**
 * Black, 11 wide, on yellow, 18 wide, leaves 3.5 of yellow on either side.
 */
const tanzania = (): string =>
  path('M0 0H51L0 51z', '#1eb53a') +
  path('M51 0V51H0z', '#00a3dd') +
  line('M-4 55L55 -4', '#fcd116', 18) +
  line('M-4 55L55 -4', '#000', 11)

/**
 * A turn is the last parameter of `star`, so the turned stars have to repeat the defaults 5 and
 * 0.38.
 */
const china = (): string =>
  field('#de2910') +
  star(13, 15, 9, '#ffde00') +
  star(26, 6, 3, '#ffde00', 5, 0.38, 0.4) +
  star(31, 12, 3, '#ffde00', 5, 0.38, 0.8) +
  star(31, 20, 3, '#ffde00') +
  star(26, 26, 3, '#ffde00', 5, 0.38, 0.4)

/**
 * Filled while the module loads, so the constants and arrow functions it calls must stand above
 * it. The order within an entry counts too: for `no`, the blue cross of 6 goes over the white one
 * of 13.
 */
const DRAWINGS: Readonly<Record<string, string>> = {
  zh: china(),
  en: union(),
  ja: field('#fff') + circle(CENTRE, CENTRE, 13, '#bc002d'),
  ko: korea(),
  de: rows('#000 #dd0000 #ffce00'),
  fr: columns('#0055a4 #fff #ef4135'),
  ru: rows('#fff #0039a6 #d52b1e'),
  it: columns('#009246 #fff #ce2b37'),
  es: rows('#aa151b #f1bf00*2 #aa151b') + shield(11, 18, 11, 15, '#aa151b') + rect(13.5, 21, 6, 3, '#f1bf00'),
  pt:
    columns('#006600*2 #ff0000*3') +
    circle(20.4, CENTRE, 9, '#ffcc00') +
    shield(15, 19, 11, 14, '#ff0000') +
    shield(17, 21, 7, 9.5, '#fff'),
  ar: rows('#00732f #fff #000') + rect(0, 0, 14, SIZE, '#ff0000'),
  nl: rows('#ae1c28 #fff #21468b'),
  pl: rows('#fff #dc143c'),
  sv: nordic('#006aa7', ['#fecc00', 10]),
  da: nordic('#c8102e', ['#fff', 8]),
  no: nordic('#ba0c2f', ['#fff', 13], ['#00205b', 6]),
  fi: nordic('#fff', ['#002f6c', 13]),
  hu: rows('#ce2939 #fff #477050'),
  cs: rows('#fff #d7141a') + path('M0 0L25.5 25.5L0 51z', '#11457e'),
  sk: slovakia(),
  bg: rows('#fff #00966e #d62612'),
  hr: croatia(),
  sr: serbia(),
  ro: columns('#002b7f #fcd116 #ce1126'),
  lt: rows('#fdb913 #006a44 #c1272d'),
  lv: rows('#9e3039*2 #fff #9e3039*2'),
  et: rows('#0072ce #000 #fff'),
  el: greece(),
  tr:
    field('#e30a17') +
    crescent(21, CENTRE, 12, '#fff', '#e30a17') +
    star(37, CENTRE, 6, '#fff', 5, 0.38, -0.3),
  he: israel(),
  th: rows('#a51931 #fff #2d2a4a*2 #fff #a51931'),
  vi: field('#da251d') + star(CENTRE, 27, 16, '#ffff00'),
  id: rows('#ce1126 #fff'),
  ms: malaysia(),
  tl: philippines(),
  af: southAfrica(),
  sq: field('#e41e20') + path(EAGLE, '#000'),
  eu: field('#d52b1e') + line('M0 0L51 51M51 0L0 51', '#009b48', 7) + line('M25.5 0V51M0 25.5H51', '#fff', 7),
  ca: rows('#fcdd09 #da121a #fcdd09 #da121a #fcdd09 #da121a #fcdd09 #da121a #fcdd09'),
  cy: wales(),
  be: belarus(),
  uk: rows('#0057b7 #ffdd00'),
  mk: macedonia(),
  bs: bosnia(),
  gl: field('#fff') + line('M-4 -4L55 55', '#74b3e0', 13),
  kk: kazakhstan(),
  az:
    rows('#0092bc #e4002b #00af66') +
    crescent(23, CENTRE, 7, '#fff', '#e4002b') +
    star(32, CENTRE, 4.5, '#fff', 8, 0.55),
  fa:
    rows('#239f40 #fff #da0000') +
    line('M20 21.5Q19 29 25 29.5M31 21.5Q32 29 26 29.5M25.5 20V30', '#da0000', 2.2),
  ur:
    field('#01411c') +
    rect(0, 0, 13, SIZE, '#fff') +
    crescent(31, 27, 11, '#fff', '#01411c') +
    star(38, 18, 5, '#fff'),
  pa: ofIndia('PA'),
  gu: ofIndia('GU'),
  ta: ofIndia('TA'),
  te: ofIndia('TE'),
  kn: rows('#ffde00 #e1001a'),
  ml: ofIndia('ML'),
  mr: ofIndia('MR'),
  bn: field('#006a4e') + circle(23, CENTRE, 14, '#f42a41'),
  hi: INDIA + wheel(CENTRE, CENTRE, 7, '#000080'),
  sw: tanzania(),
  sl: slovenia(),
}

/** Language code to the address of its picture. */
export function drawLanguageFlags(): Record<string, string> {
  // The markup must be encoded: a bare `#` from a colour would start the fragment of the address
  // and cut the picture short.
  return Object.fromEntries(
    Object.entries(DRAWINGS).map(([code, shapes]) => [
      code,
      `data:image/svg+xml,${encodeURIComponent(
        `<svg xmlns="http://www.w3.org/2000/svg" width="${SIZE}" height="${SIZE}" viewBox="0 0 ${SIZE} ${SIZE}">${shapes}</svg>`,
      )}`,
    ]),
  )
}
