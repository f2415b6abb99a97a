/** Draws what belongs to the phone and not to the app, so without the app's components and colours. */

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

/** Shows an element above all that the app shows. While it is a dialog, nothing else can be used. */
export function drawAbove<K extends keyof HTMLElementTagNameMap>(
  name: K,
  style: string,
  ...content: (Node | string)[]
): HTMLElementTagNameMap[K] {
  const made = element(
    name,
    `box-sizing:border-box;position:fixed;border:0;text-align:center;font:16px system-ui;${style}`,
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
