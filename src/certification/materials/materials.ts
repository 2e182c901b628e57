import { reactive, ref } from 'vue'
import { collie_compressS } from '../../common/collie'
import { useForm } from '../../common/form'
import { files } from '../../platform/files'
import { base64 } from '../../platform/http'
import { showConfirm } from '../../shell/dialogs'
import { showLoadingWhile } from '../../shell/loading_indicator'
import { useScreen } from '../../shell/navigation'
import { useTapAction } from '../../shell/tap_action'
import { saveCertRecord, sendPhotos, submitCertRecord } from '../api'
import {
  type CertRecord,
  fillMaterialsFrom,
  newMaterials,
  normalizeTexts,
  type PhotoSlot,
  toRequestBody,
} from './fields'
import { hasUnsentPhotos, loadSentPhotos, markPhotosSent, setPhoto, toPhotoSet } from './photos'
import { rulesOf } from './rules'

const NEW_SET = '更换照片后，其他已上传的照片需要重新上传，是否继续？'

/** Form for the company data and photos of a certification, with functions to load, save and submit them. */
export function useMaterials() {
  const screen = useScreen()
  const materials = reactive(newMaterials())
  const draft = ref(false)
  const form = useForm(materials, () => rulesOf(materials, draft.value), {
    stopAtFirstError: true,
    showError: (words) => screen.showBanner(words),
  })
  /** Serial number of the record at the bank. */
  let txSN = ''

  function fillFrom(file: CertRecord): void {
    txSN = file.txSN ?? ''
    fillMaterialsFrom(materials, file)
  }

  /** Resolves when all chosen photos are compressed. Saving waits for this promise. */
  let compressing: Promise<unknown> = Promise.resolve()

  async function choose(slot: PhotoSlot): Promise<void> {
    if (materials.imageCollectionTxSN && !(await showConfirm(NEW_SET))) return
    const [file] = await files.pickPictures()
    if (file) compressing = Promise.all([compressing, fill(slot, file)])
  }

  async function fill(slot: PhotoSlot, file: File): Promise<void> {
    const made = await collie_compressS(2, file)
    if (made?.res === 'f') return screen.showBanner(made.msg)
    const content = made && (await base64(made.data).catch(() => undefined))
    if (content) setPhoto(materials, slot, { src: `data:${made!.data.type};base64,${content}`, content })
  }

  async function upload(batch: object): Promise<boolean> {
    const response = await showLoadingWhile('正在上传图片', sendPhotos(batch))
    if (!screen.checkSuccess(response)) return false
    const { code, txSN: serial, message } = response.data ?? {}
    if (String(code) !== '2000' || !serial) {
      screen.showBanner(message)
      return false
    }
    markPhotosSent(materials, serial)
    return true
  }

  /**
   * Saves the form. First uploads the photos, if all required ones are chosen. Returns whether everything was saved.
   */
  async function store(asDraft: boolean): Promise<boolean> {
    await screen.ifStillHere(compressing)
    normalizeTexts(materials)
    draft.value = asDraft
    if (!form.check()) return false
    const batch = toPhotoSet(materials)
    if (batch && !(await upload(batch))) return false
    const saving = saveCertRecord(toRequestBody(materials))
    const response = await (screen.state.shown ? showLoadingWhile('正在上传资料', saving) : saving)
    if (!screen.checkSuccess(response)) return false
    const { idcard_valid = '', cert_valid = '', imageCollectionTxSN, ...saved } = response.data ?? {}
    txSN = saved.txSN ?? txSN
    Object.assign(materials, { idcard_valid, cert_valid })
    if (imageCollectionTxSN) materials.imageCollectionTxSN = imageCollectionTxSN
    await loadSentPhotos(materials)
    return true
  }

  /** Saves the form as a draft. If `next` is given, the form must be complete, and `next` runs after saving. */
  const save = useTapAction(async (next?: () => void) => {
    if (!(await store(!next))) return
    if (next) next()
    else
      screen.showBanner(
        hasUnsentPhotos(materials) ? '保存草稿成功，照片未保存：请选齐全部照片后再保存' : '保存草稿成功',
        1,
      )
  })

  /** Submits the saved form for review. Returns whether the review has begun. */
  async function submit(): Promise<boolean> {
    const response = await submitCertRecord(txSN)
    const { data } = response ?? {}
    const why = typeof data === 'string' ? data : data?.message
    if (!screen.checkSuccess(response && { ...response, msg: response.msg || why })) return false
    const accepted = data === 'ok' || (typeof data === 'object' && String(data?.code) === '2000')
    if (!accepted) screen.showBanner(why)
    return accepted
  }

  return { materials, form, fillFrom, choose, save, submit, readPhotos: () => loadSentPhotos(materials) }
}

export type MaterialsForm = ReturnType<typeof useMaterials>
