/**
 * The paths of all screens, each with its query parameters. `open`, `replace` and `useScreen` take their types from
 * here, so a wrong path or parameter doesn't compile.
 */
export interface Routes {
  // Screens defined in src/account/screens.ts
  '/pages/personal/login': None
  '/subPages/views/personal/about_we': None
  '/subPages/views/personal/change_email': { type?: 'change' }
  '/subPages/views/personal/change_phone': { type?: 'change'; want?: Value }
  '/subPages/views/personal/change_pwd': None
  '/subPages/views/personal/do_cancel': None
  '/subPages/views/personal/email_pwd': None
  '/subPages/views/personal/forget_pwd': None
  '/subPages/views/personal/forget_pwd_zf': None
  '/subPages/views/personal/install': None
  '/subPages/views/personal/invite_member': None
  '/subPages/views/personal/member_index': None
  '/subPages/views/personal/merge_phone': { want?: Value }
  '/subPages/views/personal/modify_pwd': { uid?: Value }
  '/subPages/views/personal/personage_datum': None
  '/subPages/views/personal/register': None
  '/subPages/views/personal/register_way': None
  '/subPages/views/personal/secret_phone': None
  '/subPages/views/personal/secret_security': { account?: Value }
  '/subPages/views/personal/security_center': None
  '/subPages/views/personal/setting': None
  '/subPages/views/personal/test_old_phone': { udata?: Value; type: 1 | 2 }
  '/subPages/views/personal/tzsz': None
  '/subPages/views/personal/uname': None
  '/subPages/views/personal/want_cancel': None
  '/subPages/views/personal/want_cancel_agreement': None
  '/subPages/views/personal/yssz': None

  // Screens defined in src/aftersales/screens.ts
  '/moduleAuction/pages/ic_goods_jieyong/request_invoice_seller': Id
  '/moduleAuction/pages/ic_goods_jieyong/want_tax_buyer': Id & { id_buyer: Value }
  '/moduleAuction/pages/ic_goods_jieyong/want_tax_seller': Id
  '/moduleIC/pages/goods/arbitrate_result_buyer': Id
  '/moduleIC/pages/goods/arbitrate_result_seller': Id
  '/moduleIC/pages/goods/dispute_result_buyer': Id
  '/moduleIC/pages/goods/dispute_result_seller': Id
  '/moduleIC/pages/goods/disputed_buyer': Id & { url_name?: string }
  '/moduleIC/pages/goods/disputed_seller': Id & { url_name?: string; type: 2 | 3 | '2' | '3' }
  '/moduleIC/pages/goods/return_end_buyer': Id
  '/moduleIC/pages/goods/return_end_seller': Id
  '/moduleIC/pages/goods/return_price_buyer': Id
  '/moduleIC/pages/goods/return_price_seller': Id
  '/moduleIC/pages/goods/wait_agree_buyer': Id
  '/moduleIC/pages/goods/wait_agree_seller': Id
  '/moduleIC/pages/goods/wait_goods_buyer': Id
  '/moduleIC/pages/goods/wait_goods_seller': Id
  '/moduleIC/pages/goods/wait_return_receipt_buyer': Id
  '/moduleIC/pages/goods/wait_return_receipt_seller': Id

  // Screens defined in src/assistant/screens.ts
  '/pages/aiQA/agent': { shareId?: Value }
  '/subPages/views/aiQA/applyInvoice': Id & { money: Value }
  '/subPages/views/aiQA/invoiceList': None
  '/subPages/views/aiQA/referenceDetail': None
  '/subPages/views/aiQA/topUp': None
  '/subPages/views/aiQA/tradeDetail': None

  // Screens defined in src/auction/screens.ts
  '/moduleAuction/pages/cart/cart': None
  '/moduleAuction/pages/ceshi/a': None
  '/moduleAuction/pages/ceshi/b': None
  '/moduleAuction/pages/goods/agreement': Id
  '/moduleAuction/pages/goods/goods': Id & { rev?: 'true' }
  '/moduleAuction/pages/list/attention_goods': None
  '/moduleAuction/pages/list/margin': None
  '/moduleAuction/pages/list/my_auction': None
  '/moduleAuction/pages/list/my_service': None
  '/moduleAuction/pages/list/orderdetail': Id
  '/moduleAuction/pages/list/pay_search': None
  '/moduleAuction/pages/list/paylist': None
  '/moduleAuction/pages/list/publish': { id_ref?: Value }
  '/moduleAuction/pages/list/search': { val_catelog?: Value; name_catelog?: string; name?: string }
  '/moduleAuction/pages/list/service_accompany_details': None
  '/moduleAuction/pages/list/service_generation_details': None
  '/moduleAuction/pages/list/service_mention_details': None
  '/moduleAuction/pages/list/sold_manage': None
  '/moduleAuction/pages/order/argue': Id & { type: 1 | 2 }
  '/moduleAuction/pages/order/order': Id
  '/moduleAuction/pages/order/select_service': Id & { id_serv?: Value }
  '/moduleAuction/pages/order/service_buy': { serv_id: Value }
  '/moduleAuction/pages/order/service_success': { serv_id: Value }
  '/moduleAuction/pages/order/sole_order': Id
  '/moduleAuction/pages/publish/publish_goods': Partial<Id>
  '/moduleAuction/pages/publish/publish_time': Id

  // Screens defined in src/certification/screens.ts
  '/moduleAuction/pages/cert/cert_apply_new': None
  '/moduleAuction/pages/cert/cert_apply_process': None
  '/moduleAuction/pages/cert/cert_apply_process_company': None
  '/moduleAuction/pages/cert/feedback': None

  // Screens defined in src/common/screens.ts
  '/components/cropper/cropper': { upload_url: string; name: string; out_w?: Value; out_h?: Value }
  '/moduleIC/pages/ceshi/a': None
  '/moduleIC/pages/ceshi/b': None

  // Screens defined in src/enquiry/screens.ts; only `bargainingPage` and `seller_bargaining` are in
  // src/order/screens.ts
  '/moduleIC/pages/goods/a_price': Id
  '/moduleIC/pages/goods/a_xy': None
  '/moduleIC/pages/goods/bargaining': Id & { id_address?: Value; payment_cut?: Value }
  '/moduleIC/pages/goods/bargainingPage': Id
  '/moduleIC/pages/goods/have_stock': Id & {
    ls_id: Value
    code: string
    index: Value
    brand?: string
    batch_no?: string
    goods_package?: string
  }
  '/moduleIC/pages/goods/q_price': Id
  '/moduleIC/pages/goods/seller_bargaining': Id
  '/moduleIC/pages/list/enquiry_list': Tab
  '/moduleIC/pages/list/enquiry_list_detail': Id & { num?: Value; has_tax?: Value; desc_goods?: string }
  '/moduleIC/pages/list/offer_list': Tab
  '/moduleIC/pages/list/offer_list_detail': None

  // Screens defined in src/legal/screens.ts
  '/moduleAuction/pages/ic_goods_jieyong/ensure_statement': None
  '/moduleAuction/pages/ic_goods_jieyong/order_xy': None
  '/moduleAuction/pages/ic_goods_jieyong/settled_statement': None
  '/subPages/views/personal/gw_statement': None
  '/subPages/views/personal/protocol': None
  '/subPages/views/personal/statement': None

  // Screens defined in src/listing/screens.ts
  '/moduleIC/pages/goods/buy_label': { label_id?: Value; label?: Value; label_name?: string }
  '/moduleIC/pages/goods/category_choose': Partial<Id> &
    Category & { direction?: 'IC' | 'label' | 'seek'; code?: string }
  '/moduleIC/pages/goods/publish_ic': Partial<Id> & Category
  '/moduleIC/pages/goods/publish_list': None
  '/moduleIC/pages/list/do_istop_list': Id
  '/moduleIC/pages/list/do_refresh_list': Id
  '/moduleIC/pages/list/istop_guize': None
  '/moduleIC/pages/list/istop_list': Code
  '/moduleIC/pages/list/istop_or_list': Tab
  '/moduleIC/pages/list/istop_yester': None
  '/moduleIC/pages/list/refresh_guize': None
  '/moduleIC/pages/list/refresh_list': Code
  '/moduleIC/pages/list/refresh_or_list': Code
  '/moduleIC/pages/list/shop_tj': None
  '/moduleIC/pages/list/store_attention': Id
  '/moduleIC/pages/list/store_buyer': Id & Code
  '/moduleIC/pages/list/store_fans': Id
  '/moduleIC/pages/list/store_seller': Code

  // Screens defined in src/mall/screens.ts
  '/moduleIC/pages/goods/goods_details': Id & { rev?: 'aaa' }
  '/moduleIC/pages/goods/preview': None
  '/moduleIC/pages/list/ic_search': Code
  '/moduleIC/pages/list/ic_search_cate': Category
  '/moduleIC/pages/seek/seek_detail': Id
  '/moduleIC/pages/seek/seek_list': Code
  '/moduleIC/pages/seek/seek_list_self': None
  '/moduleIC/pages/seek/seek_publish': None
  '/pages/ic_index/ic_components': None
  '/subPages/views/category/category': None
  '/subPages/views/category/search_item': Partial<Id> & { type: SearchKind }

  // Screens defined in src/order/screens.ts
  '/moduleAuction/pages/ic_goods_jieyong/add_address': { type: 'add' } | { type: 'update'; data: string }
  '/moduleAuction/pages/ic_goods_jieyong/buy_car': None
  '/moduleIC/pages/goods/confirm_order_buyer': Partial<Id> & { id_address?: Value; payment_cut?: Value }
  '/moduleIC/pages/goods/end_order_buyer': Id
  '/moduleIC/pages/goods/end_order_seller': Id
  '/moduleIC/pages/goods/receive_payment_seller': Id
  '/moduleIC/pages/goods/ship_seller': Id
  '/moduleIC/pages/goods/wait_receipt_buyer': Id
  '/moduleIC/pages/goods/wait_receipt_seller': Id
  '/moduleIC/pages/goods/wait_ship_buyer': Id
  '/moduleIC/pages/list/buyer_order_list': None
  '/moduleIC/pages/list/seller_order_list': None
  '/subPages/views/personal/shipping_address': Partial<Id> & {
    /** Path of the screen that needs an address. It is reopened with the address that the user has chosen. */
    url?: '/moduleIC/pages/goods/bargaining' | '/moduleIC/pages/goods/confirm_order_buyer'
    payment_cut?: Value
    nsx?: 'true'
  }

  // Screens defined in src/personal/screens.ts
  '/pages/personal/personal': None
  '/subPages/views/contactUs/contactUs': None
  '/subPages/views/personal/do_complain': None
  '/subPages/views/personal/feedback': None
  '/subPages/views/personal/follow_list': None
  '/subPages/views/personal/my_mes': None
  '/subPages/views/personal/not_do_page': None
  '/subPages/views/personal/release_button': None
  '/subPages/views/personal/share': { share?: string }
  '/subPages/views/personal/want_complain': None
  '/subPages/views/publish/publish': None

  // Screens defined in src/prospecting/screens.ts
  '/moduleIC/pages/expand/code_detail': Id
  '/moduleIC/pages/expand/code_search': Code
  '/moduleIC/pages/expand/email_sta': None
  '/moduleIC/pages/expand/expand_attention': None
  '/moduleIC/pages/expand/expand_category': { type?: 'jump' }
  '/moduleIC/pages/expand/expand_detail': Id
  '/moduleIC/pages/expand/expand_search': { str?: string; prod_1?: string }
  '/subPages/views/ai_personal/buy_set_meal': Id
  '/subPages/views/ai_personal/buy_success': Id
  '/subPages/views/ai_personal/buy_took': None
  '/subPages/views/ai_personal/group_email': None
  '/subPages/views/ai_personal/mail_center': None
  '/subPages/views/ai_personal/mail_template': Partial<Id>
  '/subPages/views/ai_personal/mail_template_list': None
  '/subPages/views/ai_personal/send_email': Partial<Id> & {
    id_mail?: Value
    id_epc?: Value
    id_personal?: Value
    type?: Value
    email?: string
  }
  '/subPages/views/ai_personal/took_set_meal': Id
  '/subPages/views/modelChart/modelChart': Code

  // Screens defined in src/shop/screens.ts
  '/moduleIC/pages/list/margin_pay_success': Id & { id_use: Value }
  '/moduleIC/pages/list/store_deposit_list': Code
  '/moduleIC/pages/list/store_deposit_pay': { id_use?: Value }
  '/moduleIC/pages/list/store_deposit_refund': None
  '/moduleIC/pages/list/store_details': None
  '/moduleIC/pages/list/store_index': None
  '/moduleIC/pages/list/store_info': None
  '/moduleIC/pages/list/store_mode': None
  '/moduleIC/pages/list/store_modify': None
  '/moduleIC/pages/list/store_pay': Id
  '/moduleIC/pages/list/store_pay_success': Id & { id_use: Value }
  '/moduleIC/pages/list/store_success': None
  '/moduleIC/pages/little_group/my_coupon': None

  // Screens defined in src/wallet/screens.ts
  '/moduleIC/pages/bank/bank_account': None
  '/moduleIC/pages/bank/bank_bind_company': None
  '/moduleIC/pages/bank/bank_bind_personal': { type?: 'company' }
  '/moduleIC/pages/bank/bank_chongzhi': { str?: '00' | '01' }
  '/moduleIC/pages/bank/bank_list': None
  '/moduleIC/pages/bank/bank_statement': None
  '/moduleIC/pages/bank/bank_tixian': { n?: Value }
  '/moduleIC/pages/bank/set_psd': Id & { type: 1 | 2; phone: string }
  '/moduleIC/pages/bank/statement_detail': None
  '/moduleIC/pages/list/account_balance': None
  '/moduleIC/pages/list/balance_recharge': { balance?: Value }
  '/moduleIC/pages/list/personal_balance': None
  '/moduleIC/pages/list/recharge_success': Id & { type?: Value }
}

type None = Record<string, never>
type Value = string | number
/** Id of the record that the screen shows. */
type Id = { id: Value }
/** Search text that filters the list, usually a part number. */
type Code = { code?: string }
type Tab = Code & { type?: Value }
/** The chosen category. Each parameter lists all levels of the category, from top to bottom, joined by ":". */
type Category = { cate_val?: string; cate_id?: string; cate_name?: string }
type SearchKind =
  | 'ic'
  | 'seek'
  | 'enquiry'
  | 'enquiry_away'
  | 'offer'
  | 'offer_away'
  | 'refresh'
  | 'refresh_or'
  | 'istop'
  | 'istop_or'
  | 'istop_or2'
  | 'store'
  | 'store_seller'
  | 'store_buyer'
  | 'code_price_search'
  | 'expand_search'

export type Path = keyof Routes
/** Paths of the screens that can be opened without a query. */
export type PathWithoutQuery = { [P in Path]: Record<never, never> extends Routes[P] ? P : never }[Path]
/**
 * The arguments after the path in `open` and `replace`. The query is optional for an unknown path too, so that the
 * compiler reports the wrong path and not a missing query.
 */
export type QueryOf<P extends Path> = [P] extends [PathWithoutQuery]
  ? [query?: Every<P>]
  : [Path] extends [P]
    ? [query?: Every<P>]
    : [query: Every<P>]
/** The query for a path. If `P` is a union of several paths, the query must fit all of them. */
type Every<P extends Path> = (P extends Path ? (query: Routes[P]) => void : never) extends (query: infer Q) => void
  ? Q
  : never

type KeyOf<Q> = Q extends unknown ? (string extends keyof Q ? never : keyof Q) : never
type ValueOf<Q, K> = Q extends unknown ? (K extends keyof Q ? NonNullable<Q[K]> : never) : never
/** The query as the screen reads it. All values are strings, and missing parameters are empty. */
export type ReceivedQuery<P extends Path> = {
  readonly [K in KeyOf<Routes[P]> & string]: `${ValueOf<Routes[P], K> & Value}` | ''
}
