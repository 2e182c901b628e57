/** The largest canvas of an iPhone, in pixels; a larger one stays empty. Its photos have up to 48 megapixels. */
const MAX_CANVAS_AREA = 4_096 * 4_096

export const picture = {
  /**
   * Decodes a picture file; returns undefined if it isn't one. Call `URL.revokeObjectURL(image.src)` when done with it.
   */
  async read(file: File): Promise<HTMLImageElement | undefined> {
    const image = new Image()
    image.src = URL.createObjectURL(file)
    try {
      await image.decode()
      return image
    } catch {
      URL.revokeObjectURL(image.src)
      return undefined
    }
  },

  /**
   * Cuts `part` (in pixels of the original) out of a picture, and returns it as a JPEG of `width` × `height` pixels, or
   * smaller if that is more than an iPhone can draw. Returns undefined if the device can't do it.
   */
  async cropAndResize(
    image: HTMLImageElement,
    part: { x: number; y: number; width: number; height: number },
    width: number,
    height: number,
    quality?: number,
  ): Promise<File | undefined> {
    const canvas = document.createElement('canvas')
    const scale = Math.min(1, Math.sqrt(MAX_CANVAS_AREA / (width * height)))
    canvas.width = Math.floor(width * scale)
    canvas.height = Math.floor(height * scale)
    const context = canvas.getContext('2d')
    if (!context) return undefined
    context.fillStyle = '#fff' // transparent areas would be black in a JPEG
    context.fillRect(0, 0, canvas.width, canvas.height)
    context.imageSmoothingQuality = 'high'
    context.drawImage(image, part.x, part.y, part.width, part.height, 0, 0, canvas.width, canvas.height)
    const blob = await new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/jpeg', quality))
    return blob ? new File([blob], 'picture.jpg', { type: blob.type }) : undefined
  },
}
