/** What an operator writes in the panel: plans, notices and tutorials. */
import { testSiteUrl } from './lines.ts';

/**
 * Used for both the tutorial's `img` and the route that serves the drawing, so the two cannot
 * drift apart.
 */
export const diagramPath = '/images/connect.svg';

/**
 * Prices are in cents, and a period without a key cannot be ordered. `onetime_price` has no length
 * in months, so buying the second plan leaves the account without an expiry date.
 */
export const plans = [
  {
    id: 1,
    name: '标准套餐',
    content: '<p>适合日常使用</p><ul><li>每月 100 GB 流量</li><li>全部线路可用</li></ul>',
    gigabytes: 100,
    prices: { month_price: 1500, quarter_price: 4000, year_price: 15_000, reset_price: 500 },
  },
  {
    id: 2,
    name: '不限时套餐',
    content: '<p>一次购买，<b>用完为止</b></p>',
    gigabytes: 500,
    prices: { onetime_price: 9900 },
  },
];

export const welcomeNotice = `<p>欢迎使用示例服务 🎉</p>
<p>这里的账号、订单和线路都在你自己的电脑上，不会产生任何费用。</p>
<p>下单时输入优惠码 <b>HALF</b> 可享五折。</p>`;

const testCommand = `curl -x http://127.0.0.1:7890 ${testSiteUrl}`;

/**
 * The command stands in a single-quoted argument inside a double-quoted attribute, so it must
 * contain neither kind of quote. The numbers given to `jump` are the article ids in
 * `newPanelData`.
 */
export const connectTutorial = `<h2>三步连接</h2>
<ol><li>登录账号</li><li>点击首页的圆形按钮</li><li>通过代理发送一个请求</li></ol>
<img src="${diagramPath}" alt="应用、线路、网站">
<pre><code>${testCommand}</code></pre>
<p><button onclick="copy('${testCommand}')">复制命令</button></p>
<p>连不上？请看 <a href="#" onclick="return jump(2)">无法连接</a>。</p>`;

export const troubleTutorial = `<h2>无法连接时</h2>
<ul><li>在「我的」中确认套餐没有过期，流量没有用完</li><li>在「节点」中测速，并换一条线路</li></ul>
<p><a href="#" onclick="return jump(1)">返回安卓教程</a></p>`;

/**
 * The circles are centred at x = 100, 300 and 500 and come after the path, so they cover it.
 */
export const diagram = `<svg xmlns="http://www.w3.org/2000/svg" width="600" height="160" font-family="sans-serif" font-size="26">
<rect width="600" height="160" rx="16" fill="#eef0f4"/><path d="M100 80h400" stroke="#d92e1a" stroke-width="6"/>
${['App', 'Line', 'Site']
  .map(
    (label, i) => `<circle cx="${100 + 200 * i}" cy="80" r="50" fill="#d92e1a"/>
<text x="${100 + 200 * i}" y="89" text-anchor="middle" fill="#fff">${label}</text>`,
  )
  .join('')}</svg>`;
