/** Colours for the drawings of electronic components: dark body, lines on the body, metal pins, and shaded metal. */
const BODY = '#2b3039'
const EDGE = '#3d434f'
const METAL = '#c3c9d3'
const SHADE = '#a9b1be'

/**
 * Puts shapes into a square drawing whose coordinates run from 0 to `size`; no width or height is
 * set, so the page that shows it decides the scale. `inner` goes in unchanged, so text from
 * outside must pass through `stripMarkup` first, as `printed` does.
 */
const svg = (size: number, inner: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${size} ${size}" font-family="-apple-system, 'Noto Sans CJK SC', sans-serif">${inner}</svg>`
/**
 * Removes the two characters that would start a tag or an entity in SVG text: "A<B&C" becomes
 * "ABC". Quotes stay, so the result suits text between tags, not attribute values.
 */
export const stripMarkup = (text: string) => text.replace(/[<&]/g, '')

/** Splits a part number into the two lines that are printed on a component: STM32F103C8T6 into STM32F103 and C8T6. */
export function splitPartNumber(code: string): [family: string, rest: string] {
  // The first group takes letters, digits and then one more letter if at least two digits follow
  // it: STM, 32, F103. C8 has one digit too few and wouldn't qualify. A hyphen at the split is
  // dropped, so LM358-N gives LM358 and N. A code in lower case matches with an empty family and
  // lands in `rest`; the defaults apply only when nothing matches, as with a line break in the
  // code.
  const [, family = code, rest = ''] = /^([A-Z]*\d*(?:[A-Z]\d{2,})?)-?(.*)$/.exec(code) ?? []
  return [family, rest]
}

/**
 * Prints the two lines of a part number, centred on x = 80, the middle of the 160-unit drawing.
 * `y` is the baseline of the first line.
 */
function printed(code: string, y: number, ink = '#a7aebb', size = 11.5): string {
  const [family, rest] = splitPartNumber(code)
  // Markup is removed before the cut, so the 11 characters that remain are all printed ones.
  // `diode` searches for the exact text `x="80"`, so keep both in step.
  const line = (text: string, at: number, size: number) =>
    `<text x="80" y="${at}" font-size="${size}">${stripMarkup(text).slice(0, 11)}</text>`
  const lines = line(family, y, size) + line(rest, y + 14, size - 1.5)
  return `<g text-anchor="middle" font-weight="600" fill="${ink}">${lines}</g>`
}

/** Draws a package with pins on all four sides (QFP). */
const quad = (code: string) =>
  `<g stroke-dasharray="3.75"><path d="M36.9 23.5h86.2M36.9 136.5h86.2M23.5 36.9v86.2M136.5 36.9v86.2" stroke="${METAL}" stroke-width="13"/>
  <path d="M36.9 20.5h86.2M36.9 139.5h86.2M20.5 36.9v86.2M139.5 36.9v86.2" stroke="${SHADE}" stroke-width="7"/></g>
  <rect x="30" y="30" width="100" height="100" rx="4" fill="${BODY}"/><path d="M35 125V35h90" fill="none" stroke="${EDGE}" stroke-width="1.5"/>
  <circle cx="45" cy="115" r="4.5" fill="${EDGE}"/>${printed(code, 76)}`

/** Draws a package with pads under its edges (QFN, DFN). */
const flat = (code: string) =>
  `<path d="M38 31h84M38 129h84M31 38v84M129 38v84" stroke="${METAL}" stroke-width="8" stroke-dasharray="7 5"/>
  <rect x="32" y="32" width="96" height="96" rx="3" fill="${BODY}"/><path d="M37 123V37h86" fill="none" stroke="${EDGE}" stroke-width="1.5"/>
  <circle cx="46" cy="46" r="4.5" fill="${EDGE}"/>${printed(code, 80)}`

/** Draws a package with pins on two sides (SOIC, DIP). */
function dual(code: string, pins: number): string {
  // Shows half of the pins on each side, but at least 2 and at most 10: 8 pins give 4 per side,
  // while 48 pins give 10 instead of 24.
  const side = Math.min(10, Math.max(2, Math.ceil(pins / 2)))
  const pitch = 92 / side
  // Divides the height from 34 to 126 into equal slots and centres a pin in each. A pin is 0.4 of
  // a slot high, so it starts 0.2 above the centre: with 4 pins the pitch is 23 and the first
  // starts at 34 + 11.5 - 4.6 = 40.9.
  const rows = Array.from({ length: side }, (_, n) => 34 + pitch * (n + 0.5) - pitch * 0.2)
  const bar = (x: number, width: number, fill: string) =>
    rows.map((y) => `<path d="M${x} ${y.toFixed(1)}h${width}v${(pitch * 0.4).toFixed(1)}h${-width}z" fill="${fill}"/>`)
  // Later shapes cover earlier ones. The metal bars run across the whole width, the shading covers
  // their outer ends, and the body then hides the middle.
  return `${[...bar(28, 104, METAL), ...bar(28, 9, SHADE), ...bar(123, 9, SHADE)].join('')}
  <rect x="46" y="27" width="68" height="106" rx="4" fill="${BODY}"/><path d="M51 128V32h58" fill="none" stroke="${EDGE}" stroke-width="1.5"/>
  <circle cx="59" cy="41" r="4.5" fill="${EDGE}"/>${printed(code, 78)}`
}

/** Draws a power package with a cooling tab and three legs (TO-220). */
const power = (code: string) =>
  `<path d="M62 100v46M80 100v46M98 100v46" stroke="${METAL}" stroke-width="8"/><rect x="40" y="14" width="80" height="50" rx="3" fill="${METAL}"/>
  <circle cx="80" cy="32" r="9" fill="#f5f6f8"/><rect x="40" y="48" width="80" height="64" rx="3" fill="${BODY}"/>
  <path d="M45 107V53h70" fill="none" stroke="${EDGE}" stroke-width="1.5"/>${printed(code, 80)}`

/**
 * The middle leg runs behind the whole body and shows above and below it; the outer two show only
 * below.
 */
const small = (code: string) =>
  `<path d="M80 34v92M52 80v46M108 80v46" stroke="${METAL}" stroke-width="14"/><rect x="34" y="50" width="92" height="60" rx="5" fill="${BODY}"/>
  <path d="M39 105V55h82" fill="none" stroke="${EDGE}" stroke-width="1.5"/>${printed(code, 80)}`

/**
 * The stripe covers the body up to x = 47.5, so the text moves from 80 to 87, about the middle of
 * the free part between 47.5 and 126.
 */
const diode = (code: string) =>
  `<path d="M18 66h124v28H18z" fill="${METAL}"/><rect x="34" y="48" width="92" height="64" rx="5" fill="${BODY}"/>
  <path d="M44 48v64" stroke="#d6dae1" stroke-width="7"/>${printed(code, 80).replaceAll('x="80"', 'x="87"')}`

const legged = (code: string) =>
  `<path d="M62 86v60M80 86v60M98 86v60" stroke="${METAL}" stroke-width="5"/><path d="M36 96V60a44 44 0 0 1 88 0v36z" fill="${BODY}"/>${printed(code, 66)}`

const module = (code: string) =>
  `<path d="M43.5 54v82M116.5 54v82" stroke="#d3b27c" stroke-width="3" stroke-dasharray="3.4 2.6"/><rect x="45" y="16" width="70" height="128" rx="2" fill="${BODY}"/>
  <path d="M53 40V23h8v12h8V23h8v12h8V23h8v12h8V23h6" fill="none" stroke="#d3b27c" stroke-width="2.6"/><rect x="51" y="50" width="58" height="86" rx="2" fill="#d6dae1"/>
  <path d="M55 132V54h50" fill="none" stroke="#eef0f4" stroke-width="1.5"/>${printed(code, 84, '#6b7280', 8.5)}
  <path d="M66 114h28M66 120h20" stroke="#aab1bd" stroke-width="2"/>`

/**
 * Has lines instead of text on its label, so that one picture can serve many different parts.
 */
const reel = () =>
  `<path d="M74 120h78v18H74z" fill="${METAL}"/><path d="M86 129h66" stroke="${BODY}" stroke-width="8" stroke-dasharray="8 5"/><circle cx="74" cy="80" r="58" fill="${BODY}"/>
  <circle cx="74" cy="80" r="51" fill="none" stroke="${EDGE}" stroke-width="3"/><path d="M45 48a43 43 0 0 1 58 0l-12 14a25 25 0 0 0-34 0z" fill="${EDGE}"/>
  <circle cx="74" cy="80" r="21" fill="#4a515e"/><circle cx="74" cy="80" r="9" fill="#f5f6f8"/><rect x="47" y="106" width="54" height="20" rx="2" fill="#fff"/>
  <path d="M52 112h30M52 119h20" stroke="${SHADE}" stroke-width="3"/><path d="M88 110v12M92 110v12M96 110v12" stroke="${BODY}" stroke-width="2"/>`

/**
 * Ignores the part number and always prints the same values. The dark segment starts at 48.2
 * because 80 - 45 × cos 45° is 48.2, which puts its corners on the circle.
 */
const can = () =>
  `<path d="M30 44 44 30h72l14 14v72l-14 14H44l-14-14z" fill="${BODY}"/><circle cx="80" cy="80" r="45" fill="#d6dae1"/><path d="M48.2 48.2a45 45 0 0 1 63.6 0z" fill="#4a515e"/>
  <g text-anchor="middle" font-weight="600" fill="#6b7280"><text x="80" y="84" font-size="15">100</text><text x="80" y="102" font-size="12">35V</text></g>`

const metal = (code: string) =>
  `<rect x="26" y="42" width="108" height="76" rx="10" fill="${SHADE}"/><rect x="32" y="48" width="96" height="64" rx="7" fill="#d6dae1"/>${printed(code, 78, '#6b7280')}`

const box = (code: string) =>
  `<path d="M44 128v18M80 128v18M116 128v18" stroke="${METAL}" stroke-width="7"/><rect x="28" y="24" width="104" height="106" rx="5" fill="#3a5069"/>
  <path d="M34 124V30h92" fill="none" stroke="#56708d" stroke-width="1.5"/>${printed(code, 74, '#dbe3ec')}`

const plug = () =>
  `<path d="M52 108v34M80 108v34M108 108v34" stroke="#d3b27c" stroke-width="7"/><path d="M28 34h104v78H28z" fill="#eceef2"/><path d="M28 34h104v78H28z" fill="none" stroke="${METAL}" stroke-width="3"/>
  <path d="M40 46h80v42H40z" fill="${METAL}"/><path d="M52 50v30M80 50v30M108 50v30" stroke="#d3b27c" stroke-width="7"/>`

/**
 * Functions that draw a part, chosen by its category and package. The first match is used, so the patterns for
 * categories come before those for packages.
 */
const DRAWINGS: [RegExp, (code: string, pins: number) => string][] = [
  [/无线模块/, module],
  [/电解电容/, can],
  [/连接器/, plug],
  [/,晶振|电感/, metal],
  [/继电器/, box],
  [/QFP/, quad],
  [/QFN|DFN/, flat],
  [/TO-92/, legged],
  [/TO-2|SOT-223/, power],
  [/SOT-23/, small],
  [/SM[ABC]|SOD|DO-/, diode],
  [/./, dual],
]

export function drawGoods(code: string, pack: string, category: string): string {
  // Category and package are tested as one text, so a relay in a DIP package is drawn by `box`,
  // not `dual`. The `!` relies on the last pattern, which needs at least one character: category
  // and package must not both be empty.
  const [, draw] = DRAWINGS.find(([fits]) => fits.test(category + pack))!
  // Reads the pin count from the digits after a hyphen at the end of the package: SOIC-16 gives
  // 16, and a name without such an ending gives 8. Only `dual` uses the count.
  return svg(160, draw(code, Number(/-(\d+)$/.exec(pack)?.[1] ?? 8)))
}

/** Draws a reel of tape. Listings of parts that are usually sold on a reel, such as resistors, share this picture. */
export const drawReel = () => svg(160, reel())

/** Letters of the store logos, as SVG paths. */
const LETTERS: Record<string, string> = {
  A: 'M19 46l13-28 13 28M24 37h16',
  B: 'M23 18v28h11a8 8 0 0 0 0-16H23M23 18h9a6 6 0 0 1 0 12',
  C: 'M43 22a15 15 0 1 0 0 20',
  D: 'M22 18v28h7a14 14 0 0 0 0-28z',
  F: 'M24 46V18h18M24 32h14',
  G: 'M43 22a15 15 0 1 0 0 20V32H33',
  H: 'M21 18v28M43 18v28M21 32h22',
  J: 'M40 18v19a9 9 0 0 1-18 0M30 18h10',
  K: 'M22 18v28M43 18 23 33M31 27l12 19',
  L: 'M22 18v28h20M34 18v14h8',
  M: 'M19 46V18l13 17 13-17v28',
  N: 'M21 46V18l22 28V18',
  P: 'M23 46V18h10a8.5 8.5 0 0 1 0 17H23',
  Q: 'M32 18a14 14 0 1 0 .1 0M37 38l8 9',
  R: 'M23 46V18h10a8 8 0 0 1 0 16H23M33 34l10 12',
  S: 'M42 22c-3-4-8-5-12-4-9 2-9 11 0 13l4 1c10 3 9 13-1 14-5 0-9-1-12-5',
  T: 'M20 18h24M32 18v28',
  X: 'M21 18l22 28M43 18 21 46',
  Y: 'M20 18l12 14 12-14M32 32v15',
  Z: 'M21 18h22L21 46h22',
}
/**
 * Pairs of background and letter colour. Logos refer to them by position, so reordering them
 * recolours existing logos.
 */
const GROUNDS = [
  ['#1d2129', '#fff'],
  ['#268e52', '#fff'],
  ['#fff5e3', '#a15c00'],
  ['#5a616c', '#fff'],
  ['#e9f7ef', '#268e52'],
  ['#e6eaf0', '#1d2129'],
]

/** Draws the logo of a store. `logo` is its letter and the index of its colours in `GROUNDS`, such as "L0". */
export function drawLogo(logo: string): string {
  // Reads a single digit: "L0" takes the first pair, a white L on a dark ground. The digit must be
  // an index in `GROUNDS` and the letter a key of `LETTERS`.
  const [ground, ink] = GROUNDS[Number(logo[1])]!
  return svg(
    64,
    `<rect width="64" height="64" fill="${ground}"/><path d="${LETTERS[logo[0]!]}" fill="none" stroke="${ink}" stroke-width="7" stroke-linecap="round" stroke-linejoin="round"/>`,
  )
}
