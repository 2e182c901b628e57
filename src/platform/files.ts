import { device } from './device'
import { withTimeout } from './http'
import { showPermissionRefused } from './permission'

/** Pictures and documents of the device. Everything chosen is a `File`, whatever it came from. */
export const files = {
  /** Lets the user choose pictures; none when he thinks better of it. */
  async pickPictures(most = 1, from: 'any' | 'camera' | 'album' = 'any'): Promise<File[]> {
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
    } catch (error) {
      if (/denied/.test(String(error))) showPermissionRefused()
      return []
    }
  },

  async pickDocument(accept: string): Promise<File | undefined> {
    return (await choose({ accept }, 1))[0]
  },

  /**
   * Shows a document in the system's viewer, and tells whether there is one for it; nothing when it can't be fetched. Within
   * `here` a tap waits for it: the viewer covers nothing that its user has gone on to.
   */
  async open(url: string, here: <T>(work: Promise<T>) => Promise<T>): Promise<boolean | undefined> {
    if (!device.native) {
      await device.openUrl(url)
      return true
    }
    const path = await here(files.download(url))
    if (!path) return
    const { FileViewer } = await import('@capacitor/file-viewer')
    return FileViewer.openDocumentFromLocalPath({ path }).then(
      () => true,
      () => false,
    )
  },

  /** Fetches a file for the moment, and tells where it lies. */
  async download(url: string): Promise<string | undefined> {
    if (device.native) return intoFolder('Cache', fileNameOf(url), url)
    const blob = await withTimeout(async (signal) => {
      const answer = await fetch(url, { credentials: 'omit', signal })
      return answer.ok ? answer.blob() : undefined
    })
    return blob && URL.createObjectURL(blob)
  },

  /** Keeps a file on the device, a browser in its download folder, and tells where it lies. */
  async save(url: string, name = fileNameOf(url)): Promise<string | undefined> {
    if (device.native) return intoFolder('Documents', name, url)
    const address = await files.download(url)
    if (address) Object.assign(document.createElement('a'), { href: address, download: name }).click()
    return address
  },
}

/** The name that an address gives to its file. It comes from outside and must not lead into another folder. */
export function fileNameOf(url: string): string {
  const last = /([^/?#]*)([?#].*)?$/.exec(url)![1]!
  try {
    return decodeURIComponent(last).replace(/[/\\]/g, '_') || 'file'
  } catch {
    return last
  }
}

async function fetched(path: string, format: string): Promise<File> {
  const blob = await (await fetch(path)).blob()
  return new File([blob], `photo.${format}`, { type: blob.type || `image/${format}` })
}

async function intoFolder(folder: 'Cache' | 'Documents', path: string, url: string): Promise<string | undefined> {
  const { Directory, Filesystem } = await import('@capacitor/filesystem')
  return withTimeout(async () => {
    const whole = new URL(url).href // encoded, as iOS wants it
    return (await Filesystem.downloadFile({ url: whole, path, directory: Directory[folder] })).path
  })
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
