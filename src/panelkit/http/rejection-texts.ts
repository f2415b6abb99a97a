/** Each endpoint's expected rejections, in the panel's languages. Placeholders like `:minute` match numbers. */

/** Keyed by method and path. */
export const expectedRejections: ReadonlyMap<string, readonly string[]> = new Map([
  ['POST /api/v1/passport/auth/login', ['Incorrect email or password', 'Your account has been suspended']],
  [
    'POST /api/v1/passport/auth/register',
    [
      'Gmail alias is not supported',
      'You must use the invitation code to register',
      'Email verification code cannot be empty',
      'Registration has closed',
      'Email suffix is not in the Whitelist',
      'Email already exists',
      'Incorrect email verification code',
      'Invalid invitation code',
      'Invalid code is incorrect',
    ],
  ],
  [
    'POST /api/v1/passport/auth/forget',
    ['Incorrect email verification code', 'This email is not registered in the system'],
  ],
  [
    'POST /api/v1/passport/comm/sendEmailVerify',
    [
      'Email suffix is not in whitelist',
      'Email verification code has been sent, please request again later',
      'Invalid code is incorrect',
    ],
  ],
  [
    'POST /api/v1/user/coupon/check',
    [
      'Invalid coupon',
      'This coupon is no longer available',
      'This coupon has not yet started',
      'This coupon has expired',
      'The coupon code cannot be used for this subscription',
      'The coupon code cannot be used for this period',
      'The coupon can only be used :limit_use_with_user per person',
      'Coupon cannot be empty',
    ],
  ],
  [
    'POST /api/v1/user/order/save',
    [
      'Subscription plan does not exist',
      'This payment period cannot be purchased, please choose another period',
      'Current product is sold out',
      'Subscription has expired or no active subscription, unable to purchase Data Reset Package',
      'This subscription has been sold out, please choose another subscription',
      'This subscription cannot be renewed, please change to another subscription',
      'This subscription has expired, please change to another subscription',
      'Invalid coupon',
      'This coupon is no longer available',
      'This coupon has not yet started',
      'This coupon has expired',
      'The coupon code cannot be used for this subscription',
      'The coupon code cannot be used for this period',
      'The coupon can only be used :limit_use_with_user per person',
      'Coupon cannot be empty',
      'You have an unpaid or pending order, please try again later or cancel it',
      'Insufficient balance',
    ],
  ],
  ['POST /api/v1/user/order/checkout', ['Order does not exist or has been paid', 'Insufficient balance']],
  ['POST /api/v1/user/order/cancel', ['Order does not exist', 'You can only cancel pending orders']],
  ['GET /api/v1/user/order/detail', ['Order does not exist']],
  ['GET /api/v1/user/order/check', ['Order does not exist']],
  ['GET /api/v1/user/plan/fetch', ['Subscription plan does not exist']],
  ['POST /api/v1/user/changePassword', ['The old password is wrong']],
]);

/**
 * Compared by `rejectionKind` for a 401 or 403 under `/api/v1/user/`. These texts have no entry in
 * `rejectionVariants`, so each wording must be listed here itself. The comparison takes the whole
 * trimmed text and respects case, which is why 'Unauthenticated' appears with and without the full
 * stop, and why the two Chinese lines differ in one character. `isLoginExpired` works differently:
 * it searches the lower-cased message for fragments from its own list, so a wording added here
 * does not reach it.
 */
export const authenticationRejections = [
  '未登录或登陆已过期',
  '未登录或登录已过期',
  'Unauthenticated.',
  'Unauthenticated',
  'Token expired',
];

/**
 * Accepted only with status 429, and only for an endpoint listed in `expectedRejections`, but not
 * tied to a particular one: each of these texts counts for each listed endpoint. The first three
 * are also keys of `rejectionVariants` and must stay identical to them, down to the final full
 * stop; a changed character would silently lose the translations. The last two have no entry there
 * and match only as written. A placeholder stands for one to six digits, so '密码错误次数过多，请 5 分钟后再试'
 * matches the first text through its Chinese variant.
 */
export const rateLimitRejections = [
  'There are too many password errors, please try again after :minute minutes.',
  'Register frequently, please try again after :minute minute',
  'Reset failed, Please try again later',
  'Too Many Attempts.',
  'Too Many Requests',
];

/** Translations of each rejection: simplified Chinese, traditional Chinese, Russian. */
export const rejectionVariants: ReadonlyMap<string, readonly string[]> = new Map([
  [
    'Gmail alias is not supported',
    ['不支持 Gmail 别名邮箱', '不支持 Gmail 別名郵箱', 'Псевдоним Gmail не поддерживается'],
  ],
  [
    'You must use the invitation code to register',
    [
      '必须使用邀请码才可以注册',
      '必須使用邀請碼才可以註冊',
      'Для регистрации необходимо использовать код приглашения',
    ],
  ],
  [
    'Email verification code cannot be empty',
    ['邮箱验证码不能为空', '郵箱驗證碼不能為空', 'Код подтверждения эл. почты не может быть пустым'],
  ],
  ['Incorrect email or password', ['邮箱或密码错误', '郵箱或密碼錯誤', 'Неверная эл. почта или пароль']],
  [
    'Your account has been suspended',
    ['该账户已被停止使用', '該賬戶已被停止使用', 'Ваш аккаунт приостановлен'],
  ],
  ['Registration has closed', ['本站已关闭注册', '本站已關閉註冊', 'Регистрация закрыта']],
  [
    'Email suffix is not in the Whitelist',
    ['邮箱后缀不处于白名单中', '郵箱後綴不處於白名單中', 'Суффикс эл. почты не в белом списке'],
  ],
  ['Email already exists', ['邮箱已在系统中存在', '郵箱已在系統中存在', 'Эл. почта уже существует']],
  [
    'Incorrect email verification code',
    ['邮箱验证码有误', '郵箱驗證碼有誤', 'Неверный код подтверждения эл. почты'],
  ],
  ['Invalid invitation code', ['邀请码无效', '邀請碼無效', 'Недействительный код приглашения']],
  ['Invalid code is incorrect', ['验证码有误', '驗證碼有誤', 'Неверный код']],
  [
    'This email is not registered in the system',
    ['该邮箱不存在系统中', '該郵箱不存在系統中', 'Эта эл. почта не зарегистрирована в системе'],
  ],
  [
    'Email suffix is not in whitelist',
    ['邮箱后缀不在白名单中', '郵箱後綴不在白名單中', 'Суффикс эл. почты не в белом списке'],
  ],
  [
    'Email verification code has been sent, please request again later',
    [
      '验证码已发送，请过一会儿再请求',
      '驗證碼已發送，請過一會兒再請求',
      'Код подтверждения отправлен, запросите повторно позже',
    ],
  ],
  ['Invalid coupon', ['优惠券无效', '優惠券無效', 'Недействительный купон']],
  [
    'This coupon is no longer available',
    ['优惠券已无可用次数', '優惠券已無可用次數', 'Этот купон больше недоступен'],
  ],
  [
    'This coupon has not yet started',
    ['优惠券还未到可用时间', '優惠券還未到可用時間', 'Этот купон ещё не начался'],
  ],
  ['This coupon has expired', ['优惠券已过期', '優惠券已過期', 'Этот купон истёк']],
  [
    'The coupon code cannot be used for this subscription',
    [
      '该订阅无法使用此优惠码',
      '該訂閱無法使用此優惠碼',
      'Код купона не может быть использован для этой подписки',
    ],
  ],
  [
    'The coupon code cannot be used for this period',
    [
      '此优惠券无法用于该付款周期',
      '此優惠券無法用於該付款週期',
      'Код купона не может быть использован для этого периода',
    ],
  ],
  [
    'The coupon can only be used :limit_use_with_user per person',
    [
      '该优惠券每人只能用 :limit_use_with_user 次',
      '該優惠券每人只能用 :limit_use_with_user 次',
      'Купон можно использовать только :limit_use_with_user раз на человека',
    ],
  ],
  ['Coupon cannot be empty', ['优惠券不能为空', '優惠券不能為空', 'Купон не может быть пустым']],
  ['Subscription plan does not exist', ['订阅计划不存在', '訂閱計劃不存在', 'Тарифный план не существует']],
  [
    'This payment period cannot be purchased, please choose another period',
    ['该订阅周期无法进行购买，请选择其它周期', '該訂閱週期無法進行購買，請選擇其它週期'],
  ],
  ['Current product is sold out', ['当前商品已售罄', '當前商品已售罄', 'Товар распродан']],
  [
    'Subscription has expired or no active subscription, unable to purchase Data Reset Package',
    [
      '订阅已过期或无有效订阅，无法购买重置包',
      '訂閱已過期或無有效訂閱，無法購買重置包',
      'Подписка истекла или нет активной подписки, невозможно приобрести пакет сброса данных',
    ],
  ],
  [
    'This subscription has been sold out, please choose another subscription',
    [
      '该订阅已售罄，请更换其它订阅',
      '該訂閱已售罄，請更換其它訂閱',
      'Эта подписка распродана, выберите другую',
    ],
  ],
  [
    'This subscription cannot be renewed, please change to another subscription',
    [
      '该订阅无法续费，请更换其它订阅',
      '該訂閱無法續費，請更換其它訂閱',
      'Эту подписку нельзя продлить, выберите другую',
    ],
  ],
  [
    'This subscription has expired, please change to another subscription',
    ['订阅已过期，请更换其它订阅', '訂閱已過期，請更換其它訂閱', 'Эта подписка истекла, выберите другую'],
  ],
  [
    'You have an unpaid or pending order, please try again later or cancel it',
    [
      '您有未付款或开通中的订单，请稍后再试或将其取消',
      '您有未付款或開通中的訂單，請稍後再試或將其取消',
      'У вас есть неоплаченный или ожидающий заказ, попробуйте позже или отмените его',
    ],
  ],
  ['Insufficient balance', ['余额不足', '餘額不足', 'Недостаточно средств']],
  [
    'Order does not exist or has been paid',
    ['订单不存在或已支付', '訂單不存在或已支付', 'Заказ не существует или уже оплачен'],
  ],
  ['Order does not exist', ['订单不存在', '訂單不存在', 'Заказ не существует']],
  [
    'You can only cancel pending orders',
    ['只可以取消待支付订单', '只可以取消待支付訂單', 'Можно отменить только ожидающие заказы'],
  ],
  ['The old password is wrong', ['旧密码有误', '舊密碼有誤', 'Неверный старый пароль']],
  [
    'There are too many password errors, please try again after :minute minutes.',
    [
      '密码错误次数过多，请 :minute 分钟后再试',
      '密碼錯誤次數過多，請 :minute 分鐘後再試',
      'Слишком много ошибок пароля, попробуйте через :minute минут',
    ],
  ],
  [
    'Register frequently, please try again after :minute minute',
    [
      '注册频繁，请等待 :minute 分钟后再次尝试',
      '註冊頻繁，請等待 :minute 分鐘後再次嘗試',
      'Регистрация слишком частая, попробуйте через :minute минуту',
    ],
  ],
  [
    'Reset failed, Please try again later',
    ['重置失败，请稍后再试', '重置失敗，請稍後再試', 'Ошибка сброса, попробуйте позже'],
  ],
]);
