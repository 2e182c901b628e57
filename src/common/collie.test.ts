import { afterEach, expect, test, vi } from 'vitest'
import { picture } from '../platform/picture'
import { collie_compressS, targetSize } from './collie'

afterEach(() => vi.restoreAllMocks())

test.each([
  [2, 4000, 3000, [768, 576]],
  [2, 3000, 4000, [576, 768]],
  [2, 1000, 1000, [768, 768]],
  [2, 500, 300, [500, 300]],
  [2, 1001, 3, [768, 2]],
  [1, 4000, 3000, [768, 768]],
  [1, 300, 500, [500, 500]],
  [5, 300, 500, [769, 769]],
  [0, 4000, 3000, [4000, 3000]],
])('mode %i resizes %i × %i to %j', (mode, width, height, size) => {
  expect(targetSize(mode, width, height)).toEqual(size)
})

test('a picture that the device cannot resize is accepted unchanged, up to the size limit', async () => {
  vi.spyOn(picture, 'read').mockResolvedValue({ naturalWidth: 800, naturalHeight: 600, src: '' } as HTMLImageElement)
  vi.spyOn(picture, 'cropAndResize').mockResolvedValue(undefined)
  const fits = new File([new Uint8Array(2_048_000)], 'a.jpg')
  const large = new File([new Uint8Array(2_048_001)], 'b.jpg')
  expect(await collie_compressS(2, fits)).toEqual({ res: 's', data: fits })
  expect(await collie_compressS(2, large)).toEqual({ res: 'f', msg: '请上传小于2M的图片' })
})

test('a square is cut from the middle of the picture without distortion', async () => {
  vi.spyOn(picture, 'read').mockResolvedValue({ naturalWidth: 900, naturalHeight: 600, src: '' } as HTMLImageElement)
  const draw = vi.spyOn(picture, 'cropAndResize').mockResolvedValue(undefined)
  await collie_compressS(5, new File([], 'a.jpg'))
  expect(draw.mock.calls[0]!.slice(1)).toEqual([{ x: 150, y: 0, width: 600, height: 600 }, 769, 769])
})
