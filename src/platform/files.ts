import { device } from './device'

/** Pictures and documents of the device. Everything chosen is a `File`, whatever it came from. */
export const files = {
  /** Lets the user choose pictures; none when he thinks better of it. */
  async pictures(most = 1, from: 'any' | 'camera' | 'album' = 'any'): Promise<File[]> {
    if (!device.native) return choose({ accept: 'image/*', multiple: most > 1, camera: from === 'camera' }, most)
    const { Camera, CameraResultType, CameraSource } = await import('@capacitor/camera')
    try {
      if (most > 1 && from !== 'camera') {
        const { photos } = await Camera.pickImages({ limit: most })
        return await Promise.all(photos.slice(0, most).map((photo) => fetched(photo.webPath, photo.format)))
      }
      const source = { any: CameraSource.Prompt, camera: CameraSource.Camera, album: CameraSource.Photos }[from]
      const photo = await Camera.getPhoto({
        source,
        resultType: CameraResultType.Uri,
        promptLabelPhoto: '从相册选择',
        promptLabelPicture: '拍照',
        promptLabelCancel: '取消',
        promptLabelHeader: '选择图片',
      })
      return [await fetched(photo.webPath!, photo.format)]
    } catch {
      return []
    }
  },

  async document(accept: string): Promise<File | undefined> {
    return (await choose({ accept }, 1))[0]
  },

  /** Fetches a file and hands it to the system's viewer. Whether it could be fetched. */
  async open(url: string): Promise<boolean> {
    if (!device.native) {
      await device.openUrl(url)
      return true
    }
    const path = await download(url, true)
    if (!path) return false
    const { FileViewer } = await import('@capacitor/file-viewer')
    await FileViewer.openDocumentFromLocalPath({ path }).catch(() => {})
    return true
  },

  /** Keeps a file on the device, a browser in its download folder. */
  async save(url: string, name = nameOf(url)): Promise<boolean> {
    if (device.native) return !!(await download(url, false, name))
    const blob = await fetch(url, { credentials: 'omit' })
      .then((answer) => (answer.ok ? answer.blob() : undefined))
      .catch(() => undefined)
    if (!blob) return false
    const link = document.createElement('a')
    link.href = URL.createObjectURL(blob)
    link.download = name
    link.click()
    setTimeout(() => URL.revokeObjectURL(link.href), 10_000)
    return true
  },
}

const nameOf = (url: string) => decodeURIComponent(new URL(url, location.href).pathname.split('/').pop() || 'file')

async function fetched(path: string, format: string): Promise<File> {
  const blob = await (await fetch(path)).blob()
  return new File([blob], `photo.${format}`, { type: blob.type || `image/${format}` })
}

async function download(url: string, temporary: boolean, name = nameOf(url)): Promise<string | undefined> {
  const { Directory, Filesystem } = await import('@capacitor/filesystem')
  const directory = temporary ? Directory.Cache : Directory.Documents
  const file = await Filesystem.downloadFile({ url, path: name, directory }).catch(() => undefined)
  return file?.path
}

function choose(want: { accept: string; multiple?: boolean; camera?: boolean }, most: number): Promise<File[]> {
  const input = document.createElement('input')
  input.type = 'file'
  input.accept = want.accept
  input.multiple = !!want.multiple
  if (want.camera) input.setAttribute('capture', 'environment')
  input.hidden = true
  document.body.append(input)
  return new Promise((done) => {
    const end = () => {
      done([...(input.files ?? [])].slice(0, most))
      input.remove()
    }
    input.addEventListener('change', end)
    input.addEventListener('cancel', end)
    input.click()
  })
}
