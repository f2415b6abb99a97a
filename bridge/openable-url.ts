/** Which URLs `phone.open` hands to other programs. */

const usualSchemes = /^(https?|mailto|tel):$/;
/** These run code or read local data. A single letter is a Windows drive. */
const unsafeSchemes = /^(javascript|data|blob|file|content|[a-z]):$/;

/** Every payment app has a scheme of its own, so a payment URL may use any that is not unsafe. */
export function isOpenableUrl(url: string, isPayment: boolean): boolean {
  if (!URL.canParse(url)) return false;
  const { protocol } = new URL(url);
  return isPayment ? !unsafeSchemes.test(protocol) : usualSchemes.test(protocol);
}
