import type { Hono } from 'hono'
import { accountRoutes } from './account/account'
import { memberRoutes } from './account/members'
import { disputeRoutes } from './aftersales/disputes'
import { invoiceRoutes } from './aftersales/invoices'
import { goodsReturnRoutes } from './aftersales/returns'
import { assistantRoutes } from './assistant/assistant'
import { auctionRoutes } from './auction/auction'
import { lotFileRoutes } from './auction/lot_files'
import { auctionOrderRoutes } from './auction/orders'
import { auctionPaymentRoutes } from './auction/payments'
import { lotPublishingRoutes } from './auction/publishing'
import { onSiteServiceRoutes } from './auction/service'
import { certificationRoutes } from './certification/certifications'
import { configRoutes } from './config'
import { bargainRoutes } from './enquiry/bargains'
import { buyerEnquiryRoutes } from './enquiry/enquiries'
import { sellerQuotationRoutes } from './enquiry/quotations'
import { fileHostRoutes } from './files/file_host'
import { goodsPictureRoutes } from './files/pictures_api'
import { storeFollowRoutes } from './listing/follows'
import { labelRoutes } from './listing/labels'
import { listingRoutes } from './listing/listings'
import { listingRefreshRoutes } from './listing/refresh'
import { topPlaceRoutes } from './listing/top_places'
import { mallRoutes } from './mall/mall'
import { addressRoutes } from './order/addresses'
import { cartRoutes } from './order/cart'
import { orderCreationRoutes } from './order/create'
import { orderRoutes } from './order/orders'
import { orderPaymentRoutes } from './order/payment'
import { orderPictureRoutes } from './order/pictures'
import { orderStepRoutes } from './order/steps'
import { personalRoutes } from './personal/personal'
import { prospectRoutes } from './prospecting/companies'
import { mailRoutes } from './prospecting/mails'
import { planRoutes } from './prospecting/plans'
import { priceIndexRoutes } from './prospecting/price_index'
import { shopRoutes } from './shop/shop'
import { bankRoutes } from './wallet/banks'
import { walletRoutes } from './wallet/wallet'
import type { World } from './world/world'

/**
 * The sandbox's modules: each adds routes for the requests of some screens. Their order matters, because many also create
 * test data: `personalRoutes` creates messages about the orders of `orderRoutes`, and `walletRoutes` books their payments.
 */
export const routeModules: ((app: Hono, world: World) => void)[] = [
  configRoutes,
  accountRoutes,
  memberRoutes,
  fileHostRoutes,
  assistantRoutes,
  auctionPaymentRoutes,
  auctionRoutes,
  lotPublishingRoutes,
  auctionOrderRoutes,
  lotFileRoutes,
  goodsPictureRoutes,
  mallRoutes,
  buyerEnquiryRoutes,
  sellerQuotationRoutes,
  bargainRoutes,
  certificationRoutes,
  mailRoutes,
  prospectRoutes,
  planRoutes,
  priceIndexRoutes,
  onSiteServiceRoutes,
  addressRoutes,
  cartRoutes,
  orderCreationRoutes,
  orderPaymentRoutes,
  orderPictureRoutes,
  orderStepRoutes,
  disputeRoutes,
  invoiceRoutes,
  goodsReturnRoutes,
  orderRoutes,
  personalRoutes,
  listingRoutes,
  listingRefreshRoutes,
  storeFollowRoutes,
  labelRoutes,
  topPlaceRoutes,
  shopRoutes,
  walletRoutes,
  bankRoutes,
]
