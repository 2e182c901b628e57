/** The crop box: its distances from the four edges of the displayed picture, in px. */
export interface CropBox {
  cutL: number
  cutT: number
  cutR: number
  cutB: number
}

/** The edges of the crop box that the user drags: left, top, right or bottom, or the two edges at a corner. */
export type Edges = 'L' | 'T' | 'R' | 'B' | 'LT' | 'RT' | 'LB' | 'RB'

const clamp = (least: number, value: number, most: number) => Math.min(Math.max(value, least), most)

/** Returns the size and position of a picture that is scaled to fit into a square and centred there. */
export function fitIntoSquare(innerAspectRadio: number, side: number) {
  const cropperW = Math.min(side, side * innerAspectRadio)
  const cropperH = Math.min(side, side / innerAspectRadio)
  return { cropperW, cropperH, cropperL: Math.ceil((side - cropperW) / 2), cropperT: Math.ceil((side - cropperH) / 2) }
}

/** Returns the initial crop box. It has a margin on all sides; in a portrait picture, it is a band 100 px high. */
export function initialCropBox(innerAspectRadio: number, side: number): CropBox {
  if (innerAspectRadio < 1) {
    const cut = Math.ceil((side - 100) / 2)
    return { cutL: 0, cutT: cut, cutR: 0, cutB: cut }
  }
  const cut = Math.min(50, side / innerAspectRadio / 3) // very wide pictures are too low for two margins of 50 px
  return { cutL: cut, cutT: cut, cutR: cut, cutB: cut }
}

/** Moves the whole crop box, but not beyond the picture. */
export function moveCropBox({ cutL, cutT, cutR, cutB }: CropBox, dx: number, dy: number): CropBox {
  const x = clamp(-cutL, dx, cutR)
  const y = clamp(-cutT, dy, cutB)
  return { cutL: cutL + x, cutT: cutT + y, cutR: cutR - x, cutB: cutB - y }
}

/** Moves the dragged edges of the crop box, but not beyond the picture or the opposite edge. */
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
    cutL: edges.includes('L') ? clamp(0, cutL + dx, width - cutR) : cutL,
    cutT: edges.includes('T') ? clamp(0, cutT + dy, height - cutB) : cutT,
    cutR: edges.includes('R') ? clamp(0, cutR - dx, width - cutL) : cutR,
    cutB: edges.includes('B') ? clamp(0, cutB - dy, height - cutT) : cutB,
  }
}
