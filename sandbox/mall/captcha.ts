import { crc32, deflateSync } from 'node:zlib'

/** The digits 0 to 9 as pixels. Each digit has seven rows of five dots: one number per row, one bit per dot. */
const DIGITS = [
  [14, 17, 19, 21, 25, 17, 14],
  [4, 12, 4, 4, 4, 4, 14],
  [14, 17, 1, 2, 4, 8, 31],
  [31, 2, 4, 2, 1, 17, 14],
  [2, 6, 10, 18, 31, 2, 2],
  [31, 16, 30, 1, 1, 17, 14],
  [6, 8, 16, 30, 17, 17, 14],
  [31, 1, 2, 4, 8, 8, 8],
  [14, 17, 17, 14, 17, 17, 14],
  [14, 17, 17, 15, 1, 2, 12],
]
const WIDTH = 180
const HEIGHT = 72
const DOT = 6

/** Draws the code of a captcha over two wavy lines, and returns the picture as a PNG. */
export function drawCaptcha(code: string): Buffer {
  const rows = Array.from({ length: HEIGHT }, () => Buffer.alloc(WIDTH + 1, 0))
  const paint = (x: number, y: number, size: number, shade: number) => {
    for (let row = y; row < y + size; row++) rows[row]?.fill(shade, x + 1, Math.min(x + size, WIDTH) + 1)
  }
  for (let x = 0; x < WIDTH; x++) {
    paint(x, Math.round(36 + 18 * Math.sin(x / 19)), 2, 1)
    paint(x, Math.round(30 + 22 * Math.cos(x / 27)), 2, 1)
  }
  ;[...code].forEach((digit, n) =>
    DIGITS[Number(digit)]!.forEach((dots, row) => {
      for (let bit = 0; bit < 5; bit++) {
        if ((dots >> (4 - bit)) & 1) paint(16 + n * 40 + bit * DOT + (row >> 1), 8 + (n % 2) * 8 + row * DOT, DOT, 2)
      }
    }),
  )
  return png(rows, [0xe4e9f0, 0x9aa6b8, 0x3f4b60])
}

/** Encodes a PNG. Each row begins with a byte 0 (no filter), followed by one palette index per pixel. */
function png(rows: Buffer[], palette: number[]): Buffer {
  const chunk = (type: string, data: Buffer) => {
    const body = Buffer.concat([Buffer.from(type), data])
    return Buffer.concat([number(data.length), body, number(crc32(body))])
  }
  const number = (value: number) => {
    const bytes = Buffer.alloc(4)
    bytes.writeUInt32BE(value)
    return bytes
  }
  return Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    chunk('IHDR', Buffer.concat([number(WIDTH), number(HEIGHT), Buffer.from([8, 3, 0, 0, 0])])),
    chunk('PLTE', Buffer.concat(palette.map((colour) => number(colour).subarray(1)))),
    chunk('IDAT', deflateSync(Buffer.concat(rows))),
    chunk('IEND', Buffer.alloc(0)),
  ])
}
