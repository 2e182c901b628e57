import { computed, reactive } from 'vue'
import { collie_compressS } from '../../common/collie'
import { files } from '../../platform/files'
import { useLoad } from '../../shell/load'
import { useScreen } from '../../shell/navigation'
import { useRetry } from '../../shell/retry'
import { askPictures, askPicturesOfGroup, deletePicture, sendPicture } from './api'
import type { OrderPicture } from './record'

/** A group of an order's pictures: its number on the servers, and a title that says what the pictures show. */
export interface PictureGroup {
  group: number
  title: string
}

const TITLES = ['物流单', '原包装', '原标签', '实物图', '外包装', '其它']
const numbered = (first: number): PictureGroup[] => TITLES.map((title, n) => ({ group: first + n, title }))
/**
 * Groups of photos that prove a shipment (groups 1 to 6) or a return (groups 11 to 16). Photos of the waybill, the
 * first group of each, are always required.
 */
export const SHIPMENT_PICTURE_GROUPS = numbered(1)
export const RETURN_PICTURE_GROUPS = numbered(11)

/** Returns the lowest free place in a group of pictures, from 1 to `slots`. */
export function freeSlot(pictures: Pick<OrderPicture, 'p_index'>[], slots: number): number | undefined {
  const taken = new Set(pictures.map(({ p_index }) => Number(p_index)))
  return Array.from({ length: slots }, (_, n) => n + 1).find((slot) => !taken.has(slot))
}

/** Returns a message if photos are missing, else "". Three groups need a photo, and one of them must be the waybill. */
export function photosError(pictures: Pick<OrderPicture, 'p_group'>[], groups: PictureGroup[]): string {
  const shown = groups.filter(({ group }) => pictures.some(({ p_group }) => Number(p_group) === group))
  if (shown[0] !== groups[0]) return '请上传物流凭证'
  return shown.length < 3 ? '请至少上传三个类目图片' : ''
}

/**
 * Loads, uploads and deletes the pictures of an order. Loads them only once, because a late response could hide a
 * picture that was uploaded meanwhile. `anew`, for screens without uploads: reloads the pictures whenever the screen
 * shows.
 */
export function useOrderPictures(id_order: string, anew?: 'anew') {
  const screen = useScreen()
  const retry = useRetry()
  /** The order's pictures. Uploads wait for them, because an upload to a taken place would overwrite a picture. */
  const loaded = useLoad(() => askPictures(id_order), { once: anew ? undefined : true, reportErrorTo: 'banner' })
  if (anew) screen.on('news', loaded.load)
  /** Uploads and deletions in progress, keyed by the number of their group. */
  const busy = reactive(new Map<number, Promise<unknown>>())
  /** Numbers of the groups that had an upload or deletion since they were loaded: `loaded` may be outdated. */
  const changed = new Set<number>()
  const inGroup = (group: number) => (loaded.data ?? []).filter(({ p_group }) => Number(p_group) === group)

  /**
   * Returns the order's current pictures, for a request that needs them as proof. First waits for running uploads and
   * deletions. Returns undefined if one of them failed, or if the pictures can't be loaded.
   */
  async function requireAll(): Promise<OrderPicture[] | undefined> {
    const sending = [...busy]
    await Promise.all(sending.map(([, done]) => done))
    // A group that is still marked as changed had a failure. Earlier failures in other groups don't count.
    if (sending.some(([group]) => changed.has(group)) || !(await loaded.requireData())) return undefined
    for (const group of changed) if (!(await reloadGroup(group))) return undefined
    return loaded.data ?? undefined
  }

  /**
   * Reloads one group of pictures, and returns whether that worked. With `done`, after a successful upload or deletion,
   * a lost response is retried: an error message would suggest that the upload or deletion had failed.
   */
  async function reloadGroup(group: number, done?: 'done'): Promise<boolean> {
    const load = () => askPicturesOfGroup(id_order, group)
    const response = await (done ? retry(load) : load())
    if (!screen.checkSuccess(response)) return false
    const others = (loaded.data ?? []).filter(({ p_group }) => Number(p_group) !== group)
    loaded.data = [...others, ...(response.data ?? [])]
    changed.delete(group)
    return true
  }

  async function runInGroup(group: number, work: () => Promise<unknown>): Promise<void> {
    if (busy.has(group)) return
    const done = work()
    busy.set(group, done)
    await done
    busy.delete(group)
  }

  /** Lets the user choose a picture, and uploads it to the first free place of a group. */
  async function add(group: number, slots: number): Promise<void> {
    const [file] = await files.pickPictures()
    if (!file) return
    await runInGroup(group, async () => {
      const small = await collie_compressS(2, file)
      if (small?.res === 'f') return screen.showBanner(small.msg)
      if (!small) return
      if (!(await loaded.requireData())) return
      if (changed.has(group) && !(await reloadGroup(group))) return
      const slot = freeSlot(inGroup(group), slots)
      if (!slot) return
      changed.add(group)
      const response = await sendPicture(id_order, group, slot, small.data)
      if (screen.checkSuccess(response)) await reloadGroup(group, 'done')
    })
  }

  function remove(picture: OrderPicture): Promise<void> {
    const group = Number(picture.p_group)
    return runInGroup(group, async () => {
      changed.add(group)
      if (!screen.checkSuccess(await deletePicture(id_order, picture))) return
      screen.showBanner('删除成功', 1)
      await reloadGroup(group, 'done')
    })
  }

  return reactive({
    all: computed(() => loaded.data),
    placeholder: computed(() => loaded.placeholder),
    busy,
    inGroup,
    requireAll,
    add,
    remove,
  })
}
export type OrderPictures = ReturnType<typeof useOrderPictures>
