/** What the panel knows. Money is in cents, times are in seconds since 1970. */

export interface Account {
  email: string;
  password: string;
  uuid: string;
  /** Opens the subscription without a login. */
  subscribeToken: string;
  balance: number;
  commission: number;
  planId: number | null;
  expiredAt: number | null;
  upload: number;
  download: number;
  inviteCodes: { code: string; pv: number; createdAt: number }[];
  earnings: { id: number; orderAmount: number; tradeNo: string; getAmount: number; createdAt: number }[];
}

export interface Plan {
  id: number;
  name: string;
  content: string;
  gigabytes: number;
  /** By period key. */
  prices: Record<string, number>;
}

export interface Order {
  account: Account;
  tradeNo: string;
  plan: Plan;
  period: string;
  /** Still to be paid. */
  total: number;
  fromBalance: number;
  discount: number;
  status: OrderStatus;
  createdAt: number;
}

export const orderStatus = { pending: 0, processing: 1, cancelled: 2, completed: 3, discounted: 4 } as const;
export type OrderStatus = (typeof orderStatus)[keyof typeof orderStatus];

export interface Coupon {
  code: string;
  name: string;
  /** 1 takes off cents, 2 per cent. */
  type: 1 | 2;
  value: number;
  endedAt: number;
}

export const now = () => Math.floor(Date.now() / 1000);
export const day = 86_400;

/** No mail is sent, so everybody gets the same. */
export const emailCode = '123456';

export function newAccount(email: string, part: Partial<Account> = {}): Account {
  const id = crypto.randomUUID();
  return {
    email,
    password: 'password',
    uuid: id,
    subscribeToken: id.replaceAll('-', ''),
    balance: 0,
    commission: 0,
    planId: null,
    expiredAt: null,
    upload: 0,
    download: 0,
    inviteCodes: [],
    earnings: [],
    ...part,
  };
}

export function newPanelData() {
  const anna = newAccount('anna@example.com', {
    balance: 1050,
    commission: 12_000,
    planId: 1,
    expiredAt: now() + 90 * day,
    upload: 2 ** 30,
    download: 7 * 2 ** 30,
    inviteCodes: [{ code: 'ANNA2024', pv: 7, createdAt: now() - 30 * day }],
    earnings: [
      { id: 1, orderAmount: 1500, tradeNo: '2024010100001', getAmount: 300, createdAt: now() - 5 * day },
    ],
  });
  return {
    accounts: [anna, newAccount('boris@example.com')],
    /** By the token of the login. */
    sessions: new Map<string, Account>(),
    /** When each e-mail address was sent a code that it has not used yet. */
    codesSent: new Map<string, number>(),
    plans: [
      {
        id: 1,
        name: '标准套餐',
        content: '<p>适合日常使用</p>',
        gigabytes: 100,
        prices: { month_price: 1500, quarter_price: 4000, year_price: 15_000, reset_price: 500 },
      },
      { id: 2, name: '不限时套餐', content: '', gigabytes: 500, prices: { onetime_price: 9900 } },
    ] as Plan[],
    coupons: [
      { code: 'HALF', name: '五折', type: 2, value: 50, endedAt: now() + 30 * day },
      { code: 'OLD', name: '旧券', type: 1, value: 500, endedAt: now() - day },
    ] as Coupon[],
    orders: [] as Order[],
    payments: [
      { id: 1, name: '扫码支付', payment: 'qr', icon: null, handling_fee_percent: '2.5' },
      { id: 2, name: '网页支付', payment: 'page', icon: null, handling_fee_percent: null },
    ],
    withdrawals: [] as { account: Account; amount: number; method: string; to: string }[],
    notices: [
      { id: 1, title: '欢迎', content: '<p>欢迎使用</p>', show: 1, tags: ['公告'], created_at: now() - day },
      { id: 2, title: '草稿', content: '', show: 0, tags: null, created_at: now() },
    ],
    articles: [
      { id: 1, category: '官方客户端', title: '安卓教程', body: '<h1>安卓教程</h1>', updated_at: now() },
      { id: 2, category: '常见问题', title: '无法连接', body: '<p>请重试</p>', updated_at: now() },
    ],
    settings: {
      tos_url: null,
      is_email_verify: 1,
      is_invite_force: 0,
      email_whitelist_suffix: ['example.com', 'example.org'],
      is_captcha: 0,
      app_description: '测试面板',
      app_url: 'https://panel.example',
      logo: null,
    },
    withdrawMethods: ['支付宝', 'USDT'],
    /** The newest build of the app; null when there is none. */
    version: {
      version_code: 40,
      version_name: '1.4.0',
      region: 'cn',
      downloads: [
        { url: 'https://downloads.example/overseas.apk', region: 'overseas' },
        { url: 'https://downloads.example/cn.apk', region: 'cn' },
      ],
      sha256: 'a'.repeat(64),
      changelog: '修复问题',
      force: false,
    } as object | null,
    shareLink: {
      enabled: true,
      primary_url: 'https://share.example/a',
      backup_url: 'https://share.example/b',
    },
  };
}

export type PanelData = ReturnType<typeof newPanelData>;
