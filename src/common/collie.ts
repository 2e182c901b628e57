import { files } from '../platform/files'
import { picture } from '../platform/picture'
import { toast } from '../shell/dialogs'

/** A picture that is ready for upload (`res: 's'`), or the reason why it can't be uploaded. */
export type Collie = { res: 's'; data: File } | { res: 'f'; msg: string }

const LONGEST = 768
const MAX_SIZE = 2_048_000

/**
 * Lets the user choose a picture and shrinks it for upload. Returns nothing if the user cancels or the picture can't be
 * read; a toast then reports the unreadable picture.
 *
 * Mode 2 keeps the proportions, with a longer side of at most 768 px. Modes 1 and 5 cut a square from the middle. Any
 * other mode keeps width and height.
 */
export async function collie_compress(mode: number): Promise<Collie | undefined> {
  const [file] = await files.pickPictures()
  return file && collie_compressS(mode, file)
}

/** Shrinks the given picture. The modes and the result are those of `collie_compress`. */
export async function collie_compressS(mode: number, file: File): Promise<Collie | undefined> {
  const image = await picture.read(file)
  if (!image) return void toast('图片无法读取')
  const { naturalWidth: width, naturalHeight: height } = image
  const size = targetSize(mode, width, height)
  const data = await picture.cropAndResize(image, centredPart(width, height, ...size), ...size)
  URL.revokeObjectURL(image.src)
  if (data) return { res: 's', data }
  return file.size > MAX_SIZE ? { res: 'f', msg: '请上传小于2M的图片' } : { res: 's', data: file }
}

/** Returns a picture file unchanged if it is small enough. Otherwise compresses it, but keeps its width and height. */
export async function collie_light(file: File): Promise<Collie | undefined> {
  if (file.size > MAX_SIZE) return collie_compressS(0, file)
  const image = await picture.read(file)
  if (!image) return void toast('图片无法读取')
  URL.revokeObjectURL(image.src)
  return { res: 's', data: file }
}

/** Returns the largest centred part of a picture that has the target's proportions, so that nothing gets distorted. */
function centredPart(width: number, height: number, toWidth: number, toHeight: number) {
  const scale = Math.min(width / toWidth, height / toHeight)
  const part = { width: toWidth * scale, height: toHeight * scale }
  return { x: (width - part.width) / 2, y: (height - part.height) / 2, ...part }
}

/** Returns the width and height of a picture after resizing; `collie_compress` lists the modes. */
export function targetSize(mode: number, width: number, height: number): [number, number] {
  const side = Math.min(Math.max(width, height), LONGEST)
  if (mode === 1) return [side, side]
  if (mode === 2)
    return width > height ? [side, Math.round((height / width) * side)] : [Math.round((width / height) * side), side]
  if (mode === 5) return [769, 769]
  return [width, height]
}
