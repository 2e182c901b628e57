import { expect, test } from 'vitest'
import { fitIntoSquare, initialCropBox, moveCropBox, resizeCropBox } from './crop'

test.each([
  [1200 / 800, { cropperW: 375, cropperH: 250, cropperL: 0, cropperT: 63 }, { cutL: 50, cutT: 50, cutR: 50, cutB: 50 }],
  [800 / 1200, { cropperW: 250, cropperH: 375, cropperL: 63, cropperT: 0 }, { cutL: 0, cutT: 138, cutR: 0, cutB: 138 }],
  [6, { cropperW: 375, cropperH: 62.5, cropperL: 0, cropperT: 157 }, expect.objectContaining({ cutT: 62.5 / 3 })],
])('a picture with the aspect ratio %f is centred and gets a crop box that fits into it', (ratio, place, cut) => {
  expect(fitIntoSquare(ratio, 375)).toEqual(place)
  expect(initialCropBox(ratio, 375)).toEqual(cut)
})

test('a moved crop box keeps its size and stays within the picture', () => {
  const cut = { cutL: 50, cutT: 50, cutR: 50, cutB: 50 }
  expect(moveCropBox(cut, 20, -10)).toEqual({ cutL: 70, cutT: 40, cutR: 30, cutB: 60 })
  expect(moveCropBox(cut, 90, -90)).toEqual({ cutL: 100, cutT: 0, cutR: 0, cutB: 100 })
})

test('a dragged edge stops at the border of the picture and at the opposite edge', () => {
  const cut = { cutL: 50, cutT: 50, cutR: 50, cutB: 50 }
  expect(resizeCropBox(cut, 'R', -400, 99, 375, 250)).toEqual({ ...cut, cutR: 325 })
  expect(resizeCropBox(cut, 'R', 80, 0, 375, 250)).toEqual({ ...cut, cutR: 0 })
  expect(resizeCropBox(cut, 'LT', 10, -20, 375, 250)).toEqual({ ...cut, cutL: 60, cutT: 30 })
})
