/** Pictures as pixels: reads them, and draws them anew at another size. */
export const picture = {
  /** The picture in a file, unless it is none. Who is done with it gives its address back: `URL.revokeObjectURL(image.src)`. */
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

  /** A part of a picture, in its own pixels, stretched to a new size. Nothing where the device can't do it. */
  async cropAndResize(
    image: HTMLImageElement,
    part: { x: number; y: number; width: number; height: number },
    width: number,
    height: number,
    quality?: number,
  ): Promise<File | undefined> {
    const canvas = document.createElement('canvas')
    canvas.width = width
    canvas.height = height
    const pen = canvas.getContext('2d')
    if (!pen) return undefined
    pen.fillStyle = '#fff' // where the picture is see-through, a JPEG would be black
    pen.fillRect(0, 0, width, height)
    pen.imageSmoothingQuality = 'high'
    pen.drawImage(image, part.x, part.y, part.width, part.height, 0, 0, width, height)
    const blob = await new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/jpeg', quality))
    return blob ? new File([blob], 'picture.jpg', { type: blob.type }) : undefined
  },
}
