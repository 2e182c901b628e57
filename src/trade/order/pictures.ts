import { computed, reactive } from 'vue'
import { collie_compressS } from '../../common/collie'
import { files } from '../../platform/files'
import { useLoad } from '../../shell/load'
import { useScreen } from '../../shell/navigation'
import { useRetry } from '../../shell/retry'
import { askPictures, askPicturesOfGroup, deletePicture, sendPicture } from './api'
import type { OrderPicture } from './record'

/** Pictures of an order that belong together: their number on the servers, and what they show. */
export interface PictureGroup {
  group: number
  title: string
}

const TITLES = ['物流单', '原包装', '原标签', '实物图', '外包装', '其它']
const numbered = (first: number): PictureGroup[] => TITLES.map((title, n) => ({ group: first + n, title }))
/** The waybill comes first: nothing goes out without it. */
export const SHIPMENT_PICTURE_GROUPS = numbered(1)
export const RETURN_PICTURE_GROUPS = numbered(11)

/** The lowest place of 1 to `slots` that no picture of a group holds. */
export function freeSlot(held: Pick<OrderPicture, 'p_index'>[], slots: number): number | undefined {
  const taken = new Set(held.map(({ p_index }) => Number(p_index)))
  return Array.from({ length: slots }, (_, n) => n + 1).find((slot) => !taken.has(slot))
}

/** Why the photos don't prove a shipment yet: the waybill, and three of the groups at least. */
export function missingShipmentPhotos(pictures: Pick<OrderPicture, 'p_group'>[], groups: PictureGroup[]): string {
  const shown = groups.filter(({ group }) => pictures.some(({ p_group }) => Number(p_group) === group))
  if (shown[0] !== groups[0]) return '请上传物流凭证'
  return shown.length < 3 ? '请至少上传三个类目图片' : ''
}

/**
 * The pictures of an order: read, sent up one after the other, taken away. They are read once, as no late answer may hide
 * what has been sent up since; who only looks at them reads them `anew` whenever the screen shows.
 */
export function useOrderPictures(id_order: string, anew?: 'anew') {
  const screen = useScreen()
  const retry = useRetry()
  /** No picture may take the place of one that isn't known yet. */
  const loaded = useLoad(() => askPictures(id_order), { once: anew ? undefined : true, reportErrorTo: 'banner' })
  if (anew) screen.on('news', loaded.load)
  /** Groups that a picture is on its way to, or from. */
  const busy = reactive(new Map<number, Promise<unknown>>())
  /** Groups that have changed since they were read: a picture may stand there that isn't known. */
  const changed = new Set<number>()
  const inGroup = (group: number) => (loaded.data ?? []).filter(({ p_group }) => Number(p_group) === group)

  /** All of them, before anything is sent that they must prove. Nothing when one that was on its way didn't arrive. */
  async function requireAll(): Promise<OrderPicture[] | undefined> {
    const sending = [...busy.values()]
    await Promise.all(sending)
    if ((sending.length && changed.size) || !(await loaded.requireData())) return undefined
    for (const group of changed) if (!(await readAgain(group))) return undefined
    return loaded.data ?? undefined
  }

  /** What has been `done` is no failure when only the look at it gets lost: then it is looked at until it shows. */
  async function readAgain(group: number, done?: 'done'): Promise<boolean> {
    const read = () => askPicturesOfGroup(id_order, group)
    const response = await (done ? retry(read) : read())
    if (!screen.checkSuccess(response)) return false
    const others = (loaded.data ?? []).filter(({ p_group }) => Number(p_group) !== group)
    loaded.data = [...others, ...(response.data ?? [])]
    changed.delete(group)
    return true
  }

  async function during(group: number, work: () => Promise<unknown>): Promise<void> {
    if (busy.has(group)) return
    const done = work()
    busy.set(group, done)
    await done
    busy.delete(group)
  }

  /** Lets the user choose a picture and sends it up to the first free place of a group. */
  async function add(group: number, slots: number): Promise<void> {
    const [file] = await files.pickPictures()
    if (!file) return
    await during(group, async () => {
      const small = await collie_compressS(2, file)
      if (small?.res === 'f') return screen.showBanner(small.msg)
      if (!small) return
      if (!(await loaded.requireData())) return
      if (changed.has(group) && !(await readAgain(group))) return
      const slot = freeSlot(inGroup(group), slots)
      if (!slot) return
      changed.add(group)
      const response = await sendPicture(id_order, group, slot, small.data)
      if (screen.checkSuccess(response)) await readAgain(group, 'done')
    })
  }

  function remove(picture: OrderPicture): Promise<void> {
    const group = Number(picture.p_group)
    return during(group, async () => {
      changed.add(group)
      if (!screen.checkSuccess(await deletePicture(id_order, picture))) return
      screen.showBanner('删除成功', 1)
      await readAgain(group, 'done')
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
