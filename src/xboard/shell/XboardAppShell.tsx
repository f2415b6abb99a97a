export function XboardAppShell() {
  return null;
}
