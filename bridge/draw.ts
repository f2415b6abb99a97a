/** DOM helpers for the device's own UI, which does not use the app's components or colours. */

export function element<K extends keyof HTMLElementTagNameMap>(
  name: K,
  style: string,
  ...content: (Node | string)[]
): HTMLElementTagNameMap[K] {
  const made = document.createElement(name);
  made.style.cssText = style;
  made.append(...content);
  return made;
}

/** Shows an element in the top layer, above the app. A dialog is shown as a modal. */
export function drawAbove<K extends keyof HTMLElementTagNameMap>(
  name: K,
  style: string,
  ...content: (Node | string)[]
): HTMLElementTagNameMap[K] {
  const made = element(
    name,
    `box-sizing:border-box;position:fixed;border:0;text-align:center;font:16px system-ui,"Noto Sans SC Variable";${style}`,
    ...content,
  );
  document.body.append(made);
  if (made instanceof HTMLDialogElement) made.showModal();
  else {
    made.popover = 'manual';
    made.showPopover();
  }
  return made;
}
