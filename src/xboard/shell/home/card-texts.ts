/** Speeds, countries and the time left of a plan, as the home cards write them. */
import { day, hour, minute } from '../../util/interval.ts';

export function formatSpeed(bytesPerSecond: number): { value: string; unit: string } {
  const kbps = Math.max(0, (bytesPerSecond * 8) / 1000);
  if (kbps < 1000) return { value: String(Math.round(kbps)), unit: 'Kbps' };
  const mbps = kbps / 1000;
  return { value: mbps.toFixed(mbps < 100 ? 1 : 0), unit: 'Mbps' };
}

// prettier-ignore
const countryNames = new Map(Object.entries({
  HK: '香港', TW: '台湾', MO: '澳门', CN: '中国', JP: '日本', SG: '新加坡', KR: '韩国', US: '美国',
  GB: '英国', DE: '德国', FR: '法国', NL: '荷兰', CH: '瑞士', ES: '西班牙', CA: '加拿大', AU: '澳大利亚',
  IN: '印度', VN: '越南', TH: '泰国', MY: '马来西亚', RU: '俄罗斯', TR: '土耳其', AE: '迪拜', PH: '菲律宾',
}));

/** An unknown code stands for itself. */
export const countryNameOf = (code: string): string =>
  countryNames.get(code.toUpperCase()) ?? code.toUpperCase();

/** Separates a leading flag emoji. A name that is only a flag also stays the name. */
export function splitFlag(text: string): { flag: string | null; name: string } {
  const flag = /^\p{Regional_Indicator}{2}/u.exec(text)?.[0] ?? null;
  return { flag, name: (flag && text.slice(flag.length).trim()) || text };
}

export interface ExpiryWarning {
  title: string;
  subtitle: string;
  level: 'soon' | 'urgent' | 'expired';
}

/** Takes the milliseconds until the plan expires. Null while more than seven whole days are left. */
export function expiryTexts(remaining: number): ExpiryWarning | null {
  if (remaining <= 0) return { title: '套餐已过期', subtitle: '续费后恢复服务', level: 'expired' };
  const days = Math.floor(remaining / day);
  if (days > 7) return null;
  const hours = Math.max(1, Math.ceil(Math.floor(remaining / minute) / 60));
  return {
    title: `套餐即将到期 · 仅剩 ${days > 0 ? `${days} 天` : `${hours} 小时`}`,
    subtitle: '续费当前套餐，避免服务中断',
    level: remaining <= 72 * hour ? 'urgent' : 'soon',
  };
}
