import { device } from './device'
import { withTimeout } from './http'
import { showPermissionRefused } from './permission'

/** Picks, downloads and opens pictures and documents. Picked files are `File` objects, also in the phone app. */
export const files = {
  /** Lets the user choose up to `max` pictures. Returns an empty array if the user cancels. */
  async pickPictures(max = 1, from: 'any' | 'camera' | 'album' = 'any'): Promise<File[]> {
    if (!device.native) return chooseFiles({ accept: 'image/*', multiple: max > 1, camera: from === 'camera' }, max)
    const { Camera, CameraResultType, CameraSource } = await import('@capacitor/camera')
    try {
      if (max > 1 && from !== 'camera') {
        const { photos } = await Camera.pickImages({ limit: max })
        return await Promise.all(photos.slice(0, max).map((photo) => readPhoto(photo.webPath, photo.format)))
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
      return [await readPhoto(photo.webPath!, photo.format)]
    } catch (error) {
      if (/denied/.test(String(error))) showPermissionRefused()
      return []
    }
  },

  async pickDocument(accept: string): Promise<File | undefined> {
    return (await chooseFiles({ accept }, 1))[0]
  },

  /**
   * Downloads a document and opens it in the system's viewer. Returns false if no viewer can show it, and undefined if
   * the download failed. Pass the screen's `ifStillHere`: it ends the action if the user leaves during the download.
   */
  async open(url: string, ifStillHere: <T>(work: Promise<T>) => Promise<T>): Promise<boolean | undefined> {
    if (!device.native) {
      await device.openUrl(url)
      return true
    }
    const path = await ifStillHere(files.download(url))
    if (!path) return
    const { FileViewer } = await import('@capacitor/file-viewer')
    return FileViewer.openDocumentFromLocalPath({ path }).then(
      () => true,
      () => false,
    )
  },

  /** Downloads a file into temporary storage. Returns its path on the phone, or an object URL in a browser. */
  async download(url: string): Promise<string | undefined> {
    if (device.native) return downloadToFolder('Cache', fileNameOf(url), url)
    const blob = await withTimeout(async (signal) => {
      const response = await fetch(url, { credentials: 'omit', signal })
      return response.ok ? response.blob() : undefined
    })
    return blob && URL.createObjectURL(blob)
  },

  /**
   * Saves a file permanently; browsers put it into the download folder. Returns the file's path (in a browser an object
   * URL), or undefined if the download failed.
   */
  async save(url: string, name = fileNameOf(url)): Promise<string | undefined> {
    if (device.native) return downloadToFolder('Documents', name, url)
    const address = await files.download(url)
    if (address) Object.assign(document.createElement('a'), { href: address, download: name }).click()
    return address
  },
}

/** Returns the file name in a URL. Slashes are replaced, so that an untrusted URL can't write into another folder. */
export function fileNameOf(url: string): string {
  const last = /([^/?#]*)([?#].*)?$/.exec(url)![1]!
  try {
    return decodeURIComponent(last).replace(/[/\\]/g, '_') || 'file'
  } catch {
    return last
  }
}

async function readPhoto(path: string, format: string): Promise<File> {
  const blob = await (await fetch(path)).blob()
  return new File([blob], `photo.${format}`, { type: blob.type || `image/${format}` })
}

async function downloadToFolder(folder: 'Cache' | 'Documents', path: string, url: string): Promise<string | undefined> {
  const { Directory, Filesystem } = await import('@capacitor/filesystem')
  return withTimeout(async () => {
    const encoded = new URL(url).href // iOS accepts only encoded URLs
    return (await Filesystem.downloadFile({ url: encoded, path, directory: Directory[folder] })).path
  })
}

function chooseFiles(options: { accept: string; multiple?: boolean; camera?: boolean }, max: number): Promise<File[]> {
  const input = document.createElement('input')
  input.type = 'file'
  input.accept = options.accept
  input.multiple = !!options.multiple
  if (options.camera) input.setAttribute('capture', 'environment')
  input.hidden = true
  document.body.append(input)
  return new Promise((done) => {
    const end = () => {
      done([...(input.files ?? [])].slice(0, max))
      input.remove()
    }
    input.addEventListener('change', end)
    input.addEventListener('cancel', end)
    input.click()
  })
}
