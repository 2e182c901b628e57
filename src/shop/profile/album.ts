import { reactive, ref } from 'vue'
import { collie_compressS } from '../../common/collie'
import { files } from '../../platform/files'
import { permission } from '../../platform/permission'
import { showConfirm } from '../../shell/dialogs'
import { useScreen } from '../../shell/navigation'
import { useTapAction } from '../../shell/tap_action'
import type { StorePicture } from '../../trade/store/store'
import { deletePicture, sendPicture } from '../api'

/**
 * The groups of a store's pictures. `slots`: the numbers under which the server stores them. `question`: shown before a
 * picture is deleted. `failed`: shown if an upload fails.
 */
export const PICTURE_GROUPS = {
  logo: { slots: [1], question: '您是否要删除店铺Logo', failed: '店铺logo上传失败' },
  licence: { slots: [10], question: '您是否要删除营业执照', failed: '营业执照上传失败' },
  photos: { slots: [2, 3, 4, 5], question: '您是否要删除店铺图片', failed: '公司图片上传失败' },
  credentials: { slots: [6, 7, 8, 9], question: '您是否要删除公司资历图片', failed: '资历图片上传失败' },
}
export type PictureGroup = keyof typeof PICTURE_GROUPS

export interface AlbumPicture {
  slot: number
  url: string
  /** The file that the user has chosen. Undefined once it is uploaded. */
  file?: File
}

/** Returns the first number in `slots` that no picture has yet. */
export const freeSlot = (slots: number[], held: Pick<AlbumPicture, 'slot'>[]): number | undefined =>
  slots.find((slot) => held.every((shot) => shot.slot !== slot))

/**
 * Holds a store's pictures while the user edits them. Changes are sent to the server only by `save`. If some uploads
 * fail, the next `save` repeats only those.
 */
export function useAlbum() {
  const screen = useScreen()
  const shots = ref<AlbumPicture[]>([])
  /** True while chosen pictures are being compressed. The form can't be saved then: these pictures would be missing. */
  const isCompressing = ref(false)
  /** Numbers (`slot`) of the pictures that are on the server. */
  const stored = new Set<number>()
  const picturesOf = (group: PictureGroup) =>
    shots.value.filter(({ slot }) => PICTURE_GROUPS[group].slots.includes(slot))
  screen.on('close', () => shots.value.forEach(({ file, url }) => file && URL.revokeObjectURL(url)))

  let owner: number | string
  /** Fills the album with the pictures that the store already has on the server. */
  function setStored(id_company: number | string, pictures: StorePicture[]): void {
    owner = id_company
    shots.value = pictures.map(({ index_pic, url_pic }) => ({ slot: Number(index_pic), url: url_pic }))
    for (const { slot } of shots.value) stored.add(slot)
  }

  const add = useTapAction(async (group: PictureGroup) => {
    const { slots } = PICTURE_GROUPS[group]
    if (slots.length > 1 && !(await permission.request('READ_EXTERNAL_STORAGE'))) return
    const chosen = await files.pickPictures(slots.length - picturesOf(group).length)
    isCompressing.value = true
    const results = await Promise.all(chosen.map((file) => collie_compressS(2, file))).finally(
      () => (isCompressing.value = false),
    )
    // If one picture can't be compressed, none is added.
    const fault = results.find((one) => one?.res !== 's')
    if (fault) screen.showBanner(fault.msg)
    if (results.some((one) => one?.res !== 's')) return
    for (const one of results) {
      const slot = freeSlot(slots, shots.value)
      if (slot && one?.res === 's') shots.value.push({ slot, url: URL.createObjectURL(one.data), file: one.data })
    }
  })

  async function remove(group: PictureGroup, slot: number): Promise<void> {
    if (!(await showConfirm({ title: '提示', text: PICTURE_GROUPS[group].question }))) return
    shots.value = shots.value.filter((shot) => shot.slot !== slot)
  }

  /**
   * Deletes the picture with this number on the server if the user has removed or replaced it. Returns false if the
   * response was lost: the number may then still be taken, and `sendPicture` needs a free one.
   */
  async function deleteStored(slot: number): Promise<boolean> {
    if (!stored.has(slot) || shots.value.some((shot) => shot.slot === slot && !shot.file)) return true
    const response = await deletePicture(owner, slot)
    if (screen.checkSuccess(response)) stored.delete(slot)
    return !!response
  }

  async function upload(shot: AlbumPicture): Promise<boolean> {
    if (!shot.file) return true
    const response = await sendPicture(owner, shot.slot, shot.file)
    if (response?.res !== 's') return false
    shot.file = undefined
    stored.add(shot.slot)
    return true
  }

  /** Sends all changes to the server. If it returns false, something must be sent again, and the banner shows why. */
  async function save(): Promise<boolean> {
    const failed = new Set<PictureGroup>()
    const uploadAll = async (group: PictureGroup) => {
      const done = await Promise.all(picturesOf(group).map(upload))
      if (done.includes(false)) failed.add(group)
    }
    for (const group of ['logo', 'licence'] as const) {
      if (!(await deleteStored(PICTURE_GROUPS[group].slots[0]!))) return false
      await uploadAll(group)
    }
    // Deletes old pictures first: a number must be free before a new picture is uploaded under it.
    const slots = [...PICTURE_GROUPS.photos.slots, ...PICTURE_GROUPS.credentials.slots]
    if ((await Promise.all(slots.map(deleteStored))).includes(false)) return false
    if (!failed.size) await Promise.all([uploadAll('photos'), uploadAll('credentials')])
    const [first] = failed
    if (first) screen.showBanner(PICTURE_GROUPS[first].failed)
    return !first
  }

  /** Returns whether the server still has a picture that the user has removed, because it refused to delete it. */
  const hasUndeleted = () => [...stored].some((slot) => shots.value.every((shot) => shot.slot !== slot))

  return reactive({ picturesOf, add, isCompressing, remove, setStored, save, hasUndeleted })
}
export type Album = ReturnType<typeof useAlbum>
