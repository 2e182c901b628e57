import { reactive, ref } from 'vue'
import { type Rules, useForm } from '../../common/form'
import { obj_remove_empty } from '../../common/text'
import { s_time } from '../../common/time'
import { settings } from '../../settings'
import { showLoadingWhile } from '../../shell/loading_indicator'
import { useScreen } from '../../shell/navigation'
import { applyForCert, askCertState, askCompanyNameTaken, saveDraft, type TransferApplication } from '../api'
import { continuedDraftId, placeName } from './application'

const NAME = /^\S{2,50}$/
const SHORT = '请完善公司地址信息，详细地址至少6位字符'

/** Company form for the certification by a small bank transfer. Can be saved as a draft, and submitted. */
export function useCompany() {
  const screen = useScreen()
  const value = reactive({
    company_name: '',
    company_phone: '',
    bank_name: '',
    bank_number: '',
    id_division: '' as string | number,
    company_address: '',
    company_type: 0,
  })
  const place = ref('')
  let id: number | undefined

  const draft = ref(false)
  /** Company name that the server has refused, and why. */
  const refused = reactive({ name: '', why: '' })

  /** Returns the rules in the order in which errors are shown. A draft needs only a name and an address. */
  function rules(): Rules<typeof value> {
    const must = (words: string) => (draft.value ? undefined : words)
    return {
      company_name: {
        hint: `如：${settings.operator}`,
        missing: '请输入公司名',
        fits: NAME,
        wrong: '请输入正确的公司名,不能超过50位字符',
        also: (name) => name === refused.name && refused.why,
      },
      company_phone: {
        hint: '请填写贵司电话',
        missing: must('请输入公司电话号'),
        fits: /^[\d\-_—]{1,20}$/,
        wrong: '请输入正确的公司电话号',
      },
      bank_name: {
        hint: '如：招商银行深圳分行南油支行',
        missing: must('请输入对公账号开户行'),
        fits: /^[\u4e00-\u9fa5]{4,50}$/,
        wrong: '请提供正确的公司开户行名称',
      },
      bank_number: {
        hint: '请填写贵公司开户许可证登记银行账号',
        missing: must('请输入公司对公账号'),
        fits: /^[\d\-_—]{1,35}$/,
        wrong: '请输入正确的公司对公账号',
      },
      id_division: { hint: '请选择省市', missing: must('请选择省市信息') },
      company_address: {
        hint: '请输入详细地址',
        missing: draft.value ? SHORT : '请完善公司地址信息',
        fits: /^(?=.*\S).{6,50}$/,
        wrong: SHORT,
      },
      company_type: { missing: must('请选择身份') },
    }
  }
  const form = useForm(value, rules, { showError: (words) => screen.showBanner(words) })

  /** Copies an application into the form. Values that are empty in the application stay as typed. */
  function fillFrom(cert: TransferApplication): void {
    id = cert.id || id
    const { company_name, tel, bank_name, bank_card_id, company_address, type, id_division } = cert
    const held = { company_name, company_phone: tel, bank_name, bank_number: bank_card_id, company_address }
    Object.assign(value, obj_remove_empty({ ...held, company_type: type, id_division }))
    if (id_division) place.value = placeName(id_division)
  }

  const body = () => {
    const { company_phone, bank_number, company_type, ...same } = value
    return obj_remove_empty({ id, ...same, tel: company_phone, bank_card_id: bank_number, type: company_type })
  }

  /** Checks the form, and asks the server whether the company name is taken. Returns whether all is correct. */
  async function check(): Promise<boolean> {
    const { company_name } = value
    if (NAME.test(company_name)) {
      const response = await screen.ifStillHere(askCompanyNameTaken(company_name))
      if (!response) return screen.checkSuccess(response)
      refused.name = company_name
      refused.why = response.res === 's' && !response.is_exist ? '' : response.msg || '公司名字已被占用'
    }
    return form.check()
  }

  /** Saves the form. Returns "certified" if the company was certified meanwhile, `undefined` after an error. */
  async function save(asDraft: boolean): Promise<'saved' | 'certified' | undefined> {
    draft.value = asDraft
    if (!(await check())) return
    const now = await screen.ifStillHere(askCertState('cookie'))
    if (!screen.checkSuccess(now)) return
    const { company, cert } = now.data!
    if (company) return 'certified'
    if (cert) id = continuedDraftId(cert, id, s_time())
    const response = await showLoadingWhile('处理中...', saveDraft(body()))
    if (!screen.checkSuccess(response)) return
    id = response.data?.id ?? id
    return 'saved'
  }

  const submit = () => showLoadingWhile('提交审核中...', applyForCert(body()))

  return { value, place, form, fillFrom, save, submit, id: () => id }
}

export type CompanyForm = ReturnType<typeof useCompany>
