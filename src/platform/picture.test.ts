import { expect, test, vi } from 'vitest'
import { picture } from './picture'

test('a photo with more pixels than an iPhone can draw is made smaller, and keeps its proportions', async () => {
  const context = { fillRect: () => {}, drawImage: () => {} }
  const canvas = {
    width: 0,
    height: 0,
    getContext: () => context,
    toBlob: (done: (blob: Blob) => void) => done(new Blob()),
  }
  vi.stubGlobal('document', { createElement: () => canvas })
  const [width, height] = [5_712, 4_284]
  await picture.cropAndResize({} as HTMLImageElement, { x: 0, y: 0, width, height }, width, height)
  expect(canvas.width * canvas.height).toBeLessThanOrEqual(4_096 * 4_096)
  expect(canvas.width / canvas.height).toBeCloseTo(width / height, 2)
})
