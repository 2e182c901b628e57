/*
 * Collects the links that the sandbox's guide page offers to screens without an entrance in the
 * app. `guideLinksOf` groups them under headings and pairs each screen with a test user, while
 * `guideLink` turns a route and its query into an address. Most queries are fixed, but some values
 * are looked up in `world` on each call, so that the screens open with records that exist at that
 * moment.
 */
import type { Path, QueryOf } from '../../src/shell/routes'
import { deposits } from '../auction/deposits'
import { enquiries } from '../world/enquiries'
import type { World } from '../world/world'

/**
 * One entry of the guide. The page puts `address` after the `#` of the app's URL and passes `as`
 * as a parameter before it.
 */
export interface GuideLink {
  name: string
  /** What the screen shows or is for. */
  about: string
  /** The test user for whom the screen has data. '' opens the app signed out. */
  as: string
  /** Route of the screen, with its query. */
  address: string
}

/**
 * The type of `path` determines which query may follow, so the compiler checks each link against
 * the app's routes. The query is a rest parameter so that routes can differ in whether they take
 * one.
 */
function guideLink<P extends Path>(
  as: string,
  name: string,
  about: string,
  path: P,
  ...[query]: QueryOf<P>
): GuideLink {
  // Converts the values to text, because `URLSearchParams` takes pairs of strings while ids are
  // often numbers.
  const parameters = Object.entries(query ?? {}).map(([key, value]) => [key, String(value)])
  // Adds the question mark only if there are parameters: `{ id: 70016 }` gives a path ending in
  // `?id=70016`, and no query leaves the path as it is. An empty value still counts as a parameter
  // and gives `?id=`. `URLSearchParams` also encodes special characters.
  return { as, name, about, address: parameters.length ? `${path}?${new URLSearchParams(parameters)}` : path }
}

/** Returns links to the screens that no button or message in the app leads to. A test fails if one of them is missing. */
export function guideLinksOf(world: World): Record<string, GuideLink[]> {
  // The buyer must have a company, because the search for a deposit below compares company ids.
  const buyer = world.person('buyer')
  // Takes the first movement of a deposit that belongs to the buyer's company. Its `id_ref`
  // becomes the id in the link to the details of a movement.
  const depositMovement = world
    .data(deposits)
    .flows.find(({ deposit }) => deposit.company === buyer.company!.company_id)
  // Finds an enquiry by the buyer with at least one quotation that is neither recalled nor
  // expired, since the linked screen makes a counter-offer to a quotation. The result depends on
  // the sandbox's clock: once the quotations of one enquiry expire, a later call picks another
  // enquiry or none.
  const quotedEnquiry = world
    .data(enquiries)
    .enquiries.find(
      ({ id, uid }) =>
        uid === buyer.user.id &&
        world
          .data(enquiries)
          .quotations.some((one) => one.id_enquiry === id && !one.flag_recall && one.ltm_expired > world.now()),
    )
  // The keys are the headings on the page, shown in this order. The user of each link matters as
  // much as the route: the search is listed for the buyer, who can bid, and again for the bidder,
  // who has yet to apply. Ids written as numbers, such as 70016, aren't looked up, so they must
  // stay in step with the sample data. If a search above found nothing, the link remains, with an
  // empty id.
  return {
    呆料竞买: [
      guideLink('buyer', '搜索商品', '正在竞买和即将开始的竞品，可以出价', '/moduleAuction/pages/list/search'),
      guideLink('bidder', '申请竞买资格', '点开任意竞品，从头开始', '/moduleAuction/pages/list/search'),
      guideLink('buyer', '商品分类', '按分类找竞品', '/subPages/views/category/category'),
      guideLink('buyer', '关注竞品', '关注过的竞品', '/moduleAuction/pages/list/attention_goods'),
      guideLink('buyer', '我的竞买', '竞得的订单，每种状态都有', '/moduleAuction/pages/list/my_auction'),
      guideLink('buyer', '选择服务', '代看货、陪看货和陪提货', '/moduleAuction/pages/order/select_service', {
        id: 70016,
      }),
      guideLink('buyer', '已缴保证金', '每一笔保证金现在在哪里', '/moduleAuction/pages/list/margin'),
      guideLink('buyer', '竞买交易流水', '保证金和其他费用的账单', '/moduleAuction/pages/list/paylist'),
      guideLink('buyer', '资金流水详情', '一笔保证金的进度', '/moduleAuction/pages/list/orderdetail', {
        id: depositMovement?.id_ref ?? '',
      }),
      guideLink('seller', '竞买发布', '新建一件竞品', '/moduleAuction/pages/publish/publish_goods'),
      guideLink('seller', '我的发布', '从草稿到竞买结束的竞品', '/moduleAuction/pages/list/publish'),
      guideLink('seller', '已售竞品', '卖出的竞品和收款', '/moduleAuction/pages/list/sold_manage'),
    ],
    元器件买卖: [
      guideLink('seller', '我的待办', '等着处理的事情', '/subPages/views/personal/not_do_page'),
      guideLink('buyer', '发起议价订单', '对收到的报价还价', '/moduleIC/pages/goods/bargaining', {
        id: quotedEnquiry?.id ?? '',
      }),
      guideLink('buyer', '求购大厅', '别人在求购什么，也可以自己发布', '/moduleIC/pages/seek/seek_list'),
      guideLink('buyer', '店铺推荐', '平台推荐的店铺', '/moduleIC/pages/list/shop_tj'),
      guideLink('seller', '置顶列表', '为搜索结果的前五名出价', '/moduleIC/pages/list/istop_list'),
      guideLink('seller', '店铺保证金', '充值、退还和违约扣款', '/moduleIC/pages/list/store_deposit_list'),
    ],
    拓客和价格指数: [
      guideLink('seller', '大数据拓客', '找到可能的客户，给他们写邮件', '/moduleIC/pages/expand/expand_search'),
      guideLink('seller', '收藏中心', '收藏的客户', '/moduleIC/pages/expand/expand_attention'),
      guideLink('seller', '邮件中心', '发过的邮件、模板和统计', '/subPages/views/ai_personal/mail_center'),
      guideLink('trader', '定制拓客套餐', '开通拓客', '/subPages/views/ai_personal/took_set_meal', { id: 911 }),
      guideLink('buyer', '价格指数', '一个型号各家卖多少钱', '/moduleIC/pages/expand/code_search', {
        code: 'STM32F103C8T6',
      }),
      guideLink('buyer', '价格指数详情', '一个型号的行情曲线', '/subPages/views/modelChart/modelChart', {
        code: 'STM32F103C8T6',
      }),
      guideLink('trader', '购买查价套餐', '不限次数查价格', '/subPages/views/ai_personal/buy_set_meal', { id: 901 }),
    ],
    旧版页面和测试页面: [
      guideLink('transfer', '企业认证', '旧版认证，等待验证金', '/moduleAuction/pages/cert/cert_apply_process'),
      guideLink('rejected', '用户反馈', '旧版认证被拒的原因', '/moduleAuction/pages/cert/feedback'),
      guideLink('trader', '绑定私账卡', '在原来的银行绑卡', '/moduleIC/pages/bank/bank_bind_personal'),
      guideLink('trader', '设置密码', '原来的银行的支付密码', '/moduleIC/pages/bank/set_psd', {
        id: 7,
        type: 1,
        phone: world.person('trader').user.uphone!,
      }),
      guideLink('buyer', '个人资料', '旧版的设置', '/subPages/views/personal/setting'),
      guideLink('', '忘记密码', '用密保问题找回，只能填写账号', '/subPages/views/personal/secret_phone'),
      guideLink('', '用邮箱找回密码', '验证码显示在终端里', '/subPages/views/personal/email_pwd'),
      guideLink('newcomer', '注册成功', '去实名认证的引导', '/subPages/views/personal/register_way'),
      guideLink('seller', '商品发布', '发布中心的旧地址', '/subPages/views/publish/publish'),
      guideLink('buyer', '举报信息填写', '还不能提交', '/subPages/views/personal/do_complain'),
      guideLink('buyer', '交易协议', '买卖双方的约定', '/moduleIC/pages/goods/a_xy'),
      guideLink('buyer', '挂网声明', '银行的声明', '/subPages/views/personal/gw_statement'),
      guideLink('seller', '询价详情', '空白页', '/moduleIC/pages/list/offer_list_detail'),
      guideLink('buyer', '购物车', '竞买的购物车，还没有内容', '/moduleAuction/pages/cart/cart'),
      guideLink('buyer', '分享', '测试微信分享', '/subPages/views/personal/share'),
      guideLink('buyer', '测试页 1', '浮动按钮和支付密码', '/moduleIC/pages/ceshi/a'),
      guideLink('buyer', '测试页 2', '搜索栏、下拉刷新和图片压缩', '/moduleIC/pages/ceshi/b'),
      guideLink('buyer', '测试页 3', '三秒后自己跳转', '/moduleAuction/pages/ceshi/a'),
    ],
  }
}
