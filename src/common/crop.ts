/** The crop box, as insets from the edges of the picture on screen. */
export interface CropBox {
  cutL: number
  cutT: number
  cutR: number
  cutB: number
}

/** The edges that a finger holds: one, two at a corner. */
export type Edges = 'L' | 'T' | 'R' | 'B' | 'LT' | 'RT' | 'LB' | 'RB'

const between = (least: number, value: number, most: number) => Math.min(Math.max(value, least), most)

/** Where a picture of these proportions stands in a square, as large as it goes. */
export function fitIntoSquare(innerAspectRadio: number, side: number) {
  const cropperW = Math.min(side, side * innerAspectRadio)
  const cropperH = Math.min(side, side / innerAspectRadio)
  return { cropperW, cropperH, cropperL: Math.ceil((side - cropperW) / 2), cropperT: Math.ceil((side - cropperH) / 2) }
}

/** The box at first: a margin all around, or a band across an upright picture. */
export function initialCropBox(innerAspectRadio: number, side: number): CropBox {
  if (innerAspectRadio < 1) {
    const cut = Math.ceil((side - 100) / 2)
    return { cutL: 0, cutT: cut, cutR: 0, cutB: cut }
  }
  const cut = Math.min(50, side / innerAspectRadio / 3) // a very wide picture is lower than two margins
  return { cutL: cut, cutT: cut, cutR: cut, cutB: cut }
}

/** The whole box moved, as far as the picture reaches. */
export function moveCropBox({ cutL, cutT, cutR, cutB }: CropBox, dx: number, dy: number): CropBox {
  const x = between(-cutL, dx, cutR)
  const y = between(-cutT, dy, cutB)
  return { cutL: cutL + x, cutT: cutT + y, cutR: cutR - x, cutB: cutB - y }
}

/** Some edges moved, between the picture's border and the edge opposite. */
export function resizeCropBox(
  cut: CropBox,
  edges: Edges,
  dx: number,
  dy: number,
  width: number,
  height: number,
): CropBox {
  const { cutL, cutT, cutR, cutB } = cut
  return {
    cutL: edges.includes('L') ? between(0, cutL + dx, width - cutR) : cutL,
    cutT: edges.includes('T') ? between(0, cutT + dy, height - cutB) : cutT,
    cutR: edges.includes('R') ? between(0, cutR - dx, width - cutL) : cutR,
    cutB: edges.includes('B') ? between(0, cutB - dy, height - cutT) : cutB,
  }
}
