/**
 * Settings that depend on the backend, the app store or the accounts at other companies. Set them as environment
 * variables when you build the app. By default, the app uses the sandbox that serves it.
 */
const env: ImportMetaEnv = import.meta.env ?? {} // undefined in the sandbox, which imports this file without Vite

export const settings = {
  /** Host names of the servers, without "https://". If a name is empty, the app uses the host that serves the app. */
  webHost: env.VITE_WEB_HOST ?? '',
  aiHost: env.VITE_AI_HOST ?? '',
  fileHost: env.VITE_FILE_HOST ?? '',

  /** Paths of text files on the web host: feature switches and prices, and words that users may not write. */
  remoteConfig: env.VITE_REMOTE_CONFIG ?? '/static/js/libs/app.js',
  forbiddenWords: env.VITE_FORBIDDEN_WORDS ?? '/static/js/libs/forbiddenWord.js',
  /** Paths of text files on the web host: the goods and stores that the mall's start screen recommends. */
  designatedGoods: env.VITE_DESIGNATED_GOODS ?? '/static/js/libs/designatedGoods.js',
  recommendedStores: env.VITE_RECOMMENDED_STORES ?? '/static/js/libs/recommendedStores.js',
  /** Path on the file host: a JSON file with the stores for the screen of recommended stores. */
  storesToVisit: env.VITE_STORES_TO_VISIT ?? '/static/stores_to_visit.json',
  /** Path on the file host: a PDF manual that users can download on the mall's start screen. */
  selectionGuide: env.VITE_SELECTION_GUIDE ?? '/resources/xxsc.pdf',

  /**
   * URL of a service that returns the device's public IP address, which some WeChat payments need. If this is empty,
   * the app asks the web host.
   */
  ipAddressService: env.VITE_ADDRESS_SERVICE ?? '',

  /** URL that opens if the user agrees to update the app. `/store` is a page of the sandbox. */
  appStorePage: env.VITE_STORE_PAGE ?? '/store',

  /** Sample text for developers, who test sharing to WeChat on the screen `personal/share.vue`. */
  sharedWords: env.VITE_SHARED_WORDS ?? 'Kalvo：电子元器件，询价到收货都在这里',

  /**
   * When a user shares a store in WeChat, the message opens this mini program (an app inside WeChat). `page`: the web
   * page that opens where mini programs don't work.
   */
  miniProgram: {
    id: env.VITE_MINI_PROGRAM ?? 'gh_kalvo',
    type: Number(env.VITE_MINI_PROGRAM_TYPE ?? 2), // 0: released version, 1: test version, 2: preview
    page: env.VITE_MINI_PROGRAM_PAGE ?? 'https://kalvo.example',
  },

  /** The company that runs the marketplace, and its contact details. */
  operator: env.VITE_OPERATOR ?? '深圳市卡沃网络科技有限公司',
  operatorAddress: env.VITE_OPERATOR_ADDRESS ?? '深圳市福田区芯桥路18号云栈大厦12层',
  /** The place where agreements count as signed. Its courts decide disputes. */
  signingPlace: env.VITE_SIGNING_PLACE ?? '广东省深圳市福田区',
  servicePhone: env.VITE_SERVICE_PHONE ?? '400-000-2026',
  serviceEmail: env.VITE_SERVICE_EMAIL ?? 'service@kalvo.example',
  /** Path on the web host: an image of the QR code that opens the customer service in WeChat. */
  serviceQrCode: env.VITE_SERVICE_CODE ?? '/static/img/service_code.png',
  /** The app's registration number at the Chinese authorities, and the website where anybody can look it up. */
  icpNumber: env.VITE_ICP_NUMBER ?? '粤ICP备00000000号-1A',
  icpSite: env.VITE_ICP_SITE ?? 'https://beian.miit.gov.cn',

  /** The partner bank, where companies have their e-accounts. */
  bank: env.VITE_BANK ?? '南湾银行',
  bankPhone: env.VITE_BANK_PHONE ?? '400-000-9000',

  // The auction rules are numbers of minutes. The servers store each number under an id; these settings are the ids.

  /**
   * A late bid postpones the end of an auction. This is the id of the server parameter that says how many minutes
   * before the end a bid counts as late.
   */
  lateBidsParameter: env.VITE_LATE_BIDS ?? '439474201711742976',
  /** Id of the server parameter that says how many minutes before an auction bidders must have paid their deposit. */
  depositStopParameter: env.VITE_DEPOSIT_STOP ?? '439474201708204032',
  /** Id of the server parameter that says how many minutes after the bank transfer a deposit is confirmed. */
  depositFoundParameter: env.VITE_DEPOSIT_FOUND ?? '443710872339877888',
  /** Id of the server parameter that says how many minutes before its start, at least, an auction must be scheduled. */
  shelfLeadParameter: env.VITE_SHELF_LEAD ?? '439474201708072960',
  /** Id of a group of server parameters: the auction durations, in minutes, from which a seller can choose. */
  shelfDurationsParameter: env.VITE_SHELF_DURATIONS ?? '439782388218855424',
  /** Id of the server parameter with the delivery time, in minutes, that the app suggests to the seller of a lot. */
  deliveryTimeParameter: env.VITE_DELIVERY_TIME ?? '439711268799778816',
  /**
   * Id of the server parameter that says how many minutes before an auction buyers must have ordered an accompanied
   * viewing, where an employee of the platform looks at the lot together with the buyer.
   */
  accompaniedStopParameter: env.VITE_ACCOMPANIED_STOP ?? '469505333790629888',
  /**
   * Id of the server parameter that says how many minutes before an auction buyers must have ordered a viewing by
   * proxy, where an employee of the platform looks at the lot for the buyer.
   */
  viewingStopParameter: env.VITE_VIEWING_STOP ?? '469873710207983616',

  /**
   * Exchange rates: how many yuan one yuan, US dollar, Hong Kong dollar and Taiwan dollar are worth, in this order. The
   * app uses them to suggest the deposit for a lot, which is always in yuan.
   */
  exchangeRates: (env.VITE_EXCHANGE_RATES ?? '1,6.9011,0.8848,0.2185').split(',').map(Number),
  /** The bank branch that receives auction deposits. */
  depositBank: env.VITE_DEPOSIT_BANK ?? '南湾银行深圳芯桥支行',

  /** Privacy policies of the companies that deliver push messages. */
  getuiPrivacy: env.VITE_GETUI_PRIVACY ?? 'https://docs.getui.com/privacy/',
  xiaomiPrivacy: env.VITE_XIAOMI_PRIVACY ?? 'https://dev.mi.com/',
  oppoPrivacy: env.VITE_OPPO_PRIVACY ?? 'https://open.oppomobile.com/',

  /** The authorities' phone numbers for consumer complaints and for reports of fraud. */
  consumerPhone: env.VITE_CONSUMER_PHONE ?? '12315',
  fraudPhone: env.VITE_FRAUD_PHONE ?? '12321',

  /**
   * Secret number that the server knows too. A WeChat sign-in sends the server's time minus this number, to prove that
   * the request comes from the app.
   */
  wechatProof: Number(env.VITE_WECHAT_PROOF ?? 20_260_101),

  /**
   * Names of the native plugins: one finds out which advert brought a user, the others are for carrier sign-in and
   * WeChat.
   */
  attributionPlugin: env.VITE_ATTRIBUTION_PLUGIN ?? 'Attribution',
  carrierPlugin: env.VITE_CARRIER_PLUGIN ?? 'CarrierSignIn',
  wechatPlugin: env.VITE_WECHAT_PLUGIN ?? 'WeChat',
}

/**
 * True if no real backend is configured, so the app runs on the sandbox. Then it may also use the sandbox's extra
 * services, such as simulated push messages and WeChat payments.
 */
export const isOnSandbox = !settings.webHost
