/** The texts of the disclaimer, the user agreement and the privacy policy. */

export type LegalBlock =
  | { kind: 'paragraph' | 'heading' | 'subheading' | 'note'; text: string }
  | { kind: 'bullets'; items: string[] };

/**
 * One legal text as plain data. `LegalPage` receives it whole, so wording can change here without
 * touching any component.
 */
export interface LegalDocument {
  title: string;
  /**
   * Typed by hand and not derived from anything, so an edit to the blocks has to be accompanied by
   * a new value here.
   */
  updatedOn: string;
  /**
   * A flat list in reading order. A heading does not contain its section; whatever follows it up
   * to the next heading belongs to it. Section numbers are part of the strings, so inserting a
   * section means renumbering the headings after it.
   */
  blocks: LegalBlock[];
}

/**
 * These five helpers keep the documents below readable and fix the `kind` of each block, so that a
 * text cannot end up in a block that expects items.
 */
const paragraph = (text: string): LegalBlock => ({ kind: 'paragraph', text });
const heading = (text: string): LegalBlock => ({ kind: 'heading', text });
/**
 * One level below a heading. Only the privacy policy uses it, to divide its first section.
 */
const subheading = (text: string): LegalBlock => ({ kind: 'subheading', text });
/**
 * Each of the three documents closes with one.
 */
const note = (text: string): LegalBlock => ({ kind: 'note', text });
/**
 * Takes the items as separate arguments: `bullets('a', 'b')` gives one block whose `items` are
 * `['a', 'b']`, not two blocks.
 */
const bullets = (...items: string[]): LegalBlock => ({ kind: 'bullets', items });

/**
 * The welcome dialog does not link to this one; it asks for agreement to the other two only.
 */
export const disclaimer: LegalDocument = {
  title: '免责声明',
  updatedOn: '2026-06-20',
  blocks: [
    paragraph(
      '本应用是一款网络代理工具客户端，自身不提供任何内容，仅在你配置并启用代理后转发你的网络流量。继续使用本应用，即表示你接受本声明。',
    ),
    heading('一、服务性质'),
    bullets(
      '本应用提供节点选择、连接管理与流量统计功能。',
      '本应用不审查、不缓存、不记录你访问的内容。',
      '我们不对节点的持续可用性、稳定性或速度作出承诺。',
    ),
    heading('二、用户责任'),
    bullets(
      '你应遵守所在国家或地区的法律法规，不得利用本应用从事违法活动。',
      '你对自己的网络行为承担全部责任。',
      '因违反法律法规或本声明而产生的后果，由你自行承担。',
    ),
    heading('三、风险提示'),
    bullets(
      '受运营商、线路与网关等因素影响，网络可能出现延迟、丢包或中断。',
      '对于不可抗力造成的服务故障，我们不承担责任。',
    ),
    heading('四、内容引用'),
    bullets(
      '本应用基于开源代理客户端内核构建，并遵循该内核的开源许可协议。',
      '第三方的品牌名称、商标与标识，归其各自的权利人所有。',
    ),
    note('本声明的最终解释权归服务提供方所有，其内容可能随服务调整而更新。'),
  ],
};

/**
 * The welcome dialog's test looks for this title and for the heading of section seven, so
 * rewording either breaks it. In section three, the bullets complete the sentence of the paragraph
 * before them, which is why they end in semicolons.
 */
export const terms: LegalDocument = {
  title: '用户协议',
  updatedOn: '2026-06-20',
  blocks: [
    paragraph('欢迎使用本服务。请在使用前仔细阅读本协议。注册或使用本服务，即表示你接受本协议的全部内容。'),
    heading('一、服务说明'),
    bullets(
      '本服务提供网络加速、节点订阅与连接管理功能。',
      '本服务以订阅套餐的形式提供，流量额度、速率与有效期以你购买的套餐为准。',
    ),
    heading('二、账号注册与使用'),
    bullets(
      '你应使用真实的邮箱注册，并妥善保管密码。',
      '一个账号仅限一人使用，不得出借、共享、转售或批量注册。',
      '因账号被盗或密码泄露造成的损失，由你自行承担。',
    ),
    heading('三、用户行为规范'),
    paragraph(
      '你承诺不利用本服务从事下列行为（其中“宪法”“国家”“民族”均指中华人民共和国的宪法、国家与民族）：',
    ),
    bullets(
      '违反宪法确定的基本原则，或危害国家安全；',
      '损害国家荣誉，或煽动民族仇恨；',
      '破坏国家宗教政策，或宣扬邪教；',
      '散布谣言，或扰乱社会秩序；',
      '传播淫秽、赌博、暴力、恐怖或教唆犯罪的内容；',
      '侮辱或诽谤他人；',
      '实施网络攻击、入侵、数据抓取或 DDoS 攻击；',
      '滥用流量，或向接口、节点发送大量恶意请求；',
      '将本服务用于商业转售或再分发；',
      '法律法规禁止的其他行为。',
    ),
    heading('四、订阅与付款'),
    bullets(
      '订阅期自购买之时起算，到期后服务即停止。',
      '除法律另有规定外，已支付的费用不予退还。',
      '套餐权益、流量额度与可用节点以套餐说明为准。',
    ),
    heading('五、违约处理'),
    bullets(
      '如你违反本协议，我们有权立即暂停或终止服务，并依法追究责任。',
      '因违约导致账号被封禁、流量被扣除或订阅被清除的，不予退款。',
    ),
    heading('六、服务与协议变更'),
    bullets(
      '套餐、节点、价格与功能可能调整，重大变更将提前公告。',
      '本协议可能更新，以应用内或官方网站公布的版本为准。',
      '变更后继续使用本服务，即表示你接受变更后的内容。',
    ),
    heading('七、争议解决'),
    bullets('本协议适用新加坡法律。', '协商未能解决的争议，提交服务提供方所在地有管辖权的法院处理。'),
    note('如对本协议有任何疑问，请通过应用内的「在线客服」联系我们。'),
  ],
};

/**
 * Some statements occur twice and must stay in step: how to turn off crash reports is told under
 * both the collected data and the third parties. The welcome dialog's test looks for the title and
 * the heading of section five.
 */
export const privacy: LegalDocument = {
  title: '隐私政策',
  updatedOn: '2026-06-20',
  blocks: [
    paragraph('本政策说明我们收集哪些信息、如何使用和保护这些信息，以及你享有的权利。'),
    heading('一、我们收集的信息'),
    subheading('1. 账号信息'),
    bullets('邮箱地址，用于登录和接收通知。', '系统生成的账号 UUID。', '密码，仅以不可逆的形式保存。'),
    subheading('2. 订阅与订单信息'),
    bullets('套餐、订单与支付状态，不包含完整的支付凭据。', '流量使用情况与到期时间。'),
    subheading('3. 连接信息'),
    bullets('出口 IP，用于识别滥用行为与异常登录。', '我们不记录你访问的网站、应用或内容。'),
    subheading('4. 设备与崩溃信息'),
    bullets(
      '设备型号与系统版本。',
      '崩溃堆栈与诊断信息，其中包含原始错误内容。',
      '你可以在「设置 → 隐私 → 崩溃信息上报」中关闭上报，完全重启应用后生效。',
    ),
    heading('二、我们如何使用信息'),
    bullets(
      '提供登录、订阅与套餐管理。',
      '防范账号盗用、批量注册与流量滥用。',
      '改进稳定性，分析崩溃原因。',
      '处理你的客服请求。',
    ),
    heading('三、数据存储位置'),
    bullets('账号、订阅与订单数据存储在新加坡。', '数据控制者为本服务的运营方。'),
    heading('四、第三方服务'),
    paragraph('我们仅向下列第三方提供必要的数据：'),
    bullets(
      '崩溃上报服务：接收崩溃与诊断数据，其中包含原始错误内容。你可以在设置中关闭，完全重启应用后生效。',
      '支付服务商：仅获知订单状态，不会接触你的支付凭据。',
    ),
    heading('五、数据保留'),
    bullets(
      '账号数据：在账号存续期间保留。',
      '订单记录：依照税务与会计规定保留 1 年。',
      '崩溃日志：保留 30 天。',
    ),
    heading('六、未成年人保护'),
    paragraph('本服务不面向未满 18 周岁的用户。如发现收集了未成年人的信息，我们将立即删除。'),
    heading('七、政策变更'),
    paragraph('本政策可能更新。如有重大变更，我们将通过应用内公告或电子邮件通知你。'),
    heading('八、联系我们'),
    paragraph('如对本政策有任何疑问，请通过应用内的「在线客服」联系我们。'),
    note('除法律强制要求外，我们绝不出售、出租或转让你的个人数据。'),
  ],
};
