import { reactive, ref } from 'vue'
import { collie_compressS } from '../../common/collie'
import { useForm } from '../../common/form'
import { files } from '../../platform/files'
import { base64 } from '../../platform/http'
import { useOnce } from '../../shell/guards'
import { during } from '../../shell/loading'
import { useScreen } from '../../shell/navigation'
import { ask } from '../../shell/over'
import { saveFile, sendPhotos, submitFile } from '../api'
import { bodyOf, type CertFile, newMaterials, read, type Slot, tidy } from './fields'
import { batchOf, hasNew, put, readBack, settle } from './photos'
import { rulesOf } from './rules'

const NEW_SET = '更换照片后，其他已上传的照片需要重新上传，是否继续？'

/** What a company hands in, how it is checked, and how it gets to the server. */
export function useMaterials() {
  const screen = useScreen()
  const materials = reactive(newMaterials())
  const draft = ref(false)
  const form = useForm(materials, () => rulesOf(materials, draft.value), {
    firstOnly: true,
    tell: (words) => screen.banner(words),
  })
  /** The file's number at the bank. */
  let txSN = ''

  function take(file: CertFile): void {
    txSN = file.txSN ?? ''
    read(materials, file)
  }

  /** Photos that are still being made smaller: what is saved waits for them. */
  let making: Promise<unknown> = Promise.resolve()

  async function choose(slot: Slot): Promise<void> {
    if (materials.imageCollectionTxSN && !(await ask(NEW_SET))) return
    const [file] = await files.pictures()
    if (file) making = Promise.all([making, fill(slot, file)])
  }

  async function fill(slot: Slot, file: File): Promise<void> {
    const made = await collie_compressS(2, file)
    if (made?.res === 'f') return screen.banner(made.msg)
    const content = made && (await base64(made.data).catch(() => undefined))
    if (content) put(materials, slot, { src: `data:${made!.data.type};base64,${content}`, content })
  }

  async function upload(batch: object): Promise<boolean> {
    const answer = await during('正在上传图片', sendPhotos(batch))
    if (!screen.took(answer)) return false
    const { code, txSN: serial, message } = answer.data ?? {}
    if (String(code) !== '2000' || !serial) {
      screen.banner(message)
      return false
    }
    settle(materials, serial)
    return true
  }

  /** Saves what is there, with the pictures once they are a whole set. Tells whether it is saved. */
  async function store(asDraft: boolean): Promise<boolean> {
    await screen.here(making)
    tidy(materials)
    draft.value = asDraft
    if (!form.check()) return false
    const batch = batchOf(materials)
    if (batch && !(await upload(batch))) return false
    const saving = saveFile(bodyOf(materials))
    const answer = await (screen.state.shown ? during('正在上传资料', saving) : saving)
    if (!screen.took(answer)) return false
    const { idcard_valid = '', cert_valid = '', imageCollectionTxSN, ...saved } = answer.data ?? {}
    txSN = saved.txSN ?? txSN
    Object.assign(materials, { idcard_valid, cert_valid })
    if (imageCollectionTxSN) materials.imageCollectionTxSN = imageCollectionTxSN
    await readBack(materials)
    return true
  }

  /** Either button: one save at a time, and the form rests meanwhile. */
  const save = useOnce(async (next?: () => void) => {
    if (!(await store(!next))) return
    if (next) next()
    else screen.banner(hasNew(materials) ? '保存草稿成功，照片未保存：请选齐全部照片后再保存' : '保存草稿成功', 1)
  })

  /** Hands in what has been saved. Tells whether it is in review from now on. */
  async function submit(): Promise<boolean> {
    const answer = await submitFile(txSN)
    const { data } = answer ?? {}
    const why = typeof data === 'string' ? data : data?.message
    if (!screen.took(answer && { ...answer, msg: answer.msg || why })) return false
    const accepted = data === 'ok' || (typeof data === 'object' && String(data?.code) === '2000')
    if (!accepted) screen.banner(why)
    return accepted
  }

  return { materials, form, take, choose, save, submit, readPhotos: () => readBack(materials) }
}

export type MaterialsForm = ReturnType<typeof useMaterials>
