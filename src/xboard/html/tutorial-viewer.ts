/** The image viewer inside a tutorial. As in `tutorial-script.ts`, each function is sent as source text. */

export function showImage(url: string, withZoom: typeof addZoom): void {
  const host = document.createElement('div');
  // Stops inherited properties of the article, such as its font or colour, from passing through
  // the host into the viewer.
  host.style.cssText = 'all: initial';
  const shadow = host.attachShadow({ mode: 'closed' });
  shadow.innerHTML = `<style>
    dialog { width: 100%; height: 100%; max-width: none; max-height: none; padding: 0; border: 0;
      background: #000000f0; color: #fff; font: 14px "Noto Sans SC Variable", system-ui, sans-serif;
      color-scheme: dark; }
    header { display: flex; align-items: center; justify-content: end; gap: 8px; height: 56px; padding: 0 12px; }
    button { min-width: 40px; min-height: 40px; padding: 6px 12px; border: 1px solid #666; border-radius: 6px;
      background: #202124; color: #fff; font: inherit; cursor: pointer; }
    div { display: flex; height: calc(100% - 56px); overflow: auto; overscroll-behavior: contain; }
    img { flex: none; max-width: 100%; max-height: 100%; margin: auto; object-fit: contain; user-select: none; }
    </style><dialog aria-label="教程图片预览"><header>
    <button aria-label="缩小图片">−</button><button aria-label="放大图片">＋</button>
    <button aria-label="关闭图片预览">关闭</button>
    </header><div><img alt="教程图片预览"></div></dialog>`;
  const dialog = shadow.querySelector('dialog')!;
  const image = shadow.querySelector('img')!;
  const [zoomOut, zoomIn, close] = shadow.querySelectorAll('button');
  // Set as a property instead of being written into the markup above, so quotes in the URL cannot
  // break the HTML.
  image.src = url;
  withZoom(image, zoomIn!, zoomOut!);
  close!.onclick = () => dialog.close();
  // A click on the empty area around the image closes the viewer; one on the image itself does
  // not.
  image.parentElement!.onclick = ({ target }) => target !== image && dialog.close();
  dialog.onclose = () => host.remove();
  const onEscape = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || !dialog.open) return;
    // Stopped here in the capture phase, the key does not reach the window listener that posts
    // "back" to the app, so Escape closes just the viewer.
    event.stopPropagation();
    dialog.close();
  };
  // On the document, because a click on the image takes the focus out of the dialog.
  document.addEventListener('keydown', onEscape, true);
  // Without this, each image viewed would leave another key listener on the document.
  dialog.addEventListener('close', () => document.removeEventListener('keydown', onEscape, true));
  // Has to come before `showModal`, which throws for a dialog that is not in a document.
  document.documentElement.append(host);
  // A modal dialog lies above all the article's layers, and gives the focus back when it closes.
  dialog.showModal();
  close!.focus();
}

/**
 * Scales by setting a pixel width relative to the width at which the image first fitted. With a
 * fitted width of 300px, one press on zoom-in gives 450px.
 */
export function addZoom(image: HTMLImageElement, zoomIn: HTMLElement, zoomOut: HTMLElement): void {
  let scale = 1;
  let fittedWidth = 0;
  function zoomTo(wanted: number) {
    // An image that is still loading or has failed has no usable size, so the request is dropped
    // and `scale` stays as it was.
    if (!image.complete || image.naturalWidth === 0) return;
    // Measured once, before the size limits are lifted below; later calls would otherwise measure
    // an image that is already enlarged.
    fittedWidth ||= image.clientWidth;
    // Zooming in from 1 gives 1.5, 2.25 and so on up to 8; zooming out gives 0.67, then 0.5
    // instead of 0.44.
    scale = Math.min(8, Math.max(0.5, wanted));
    Object.assign(image.style, {
      width: `${fittedWidth * scale}px`,
      maxWidth: 'none',
      maxHeight: 'none',
      margin: scale > 1 ? '0 auto auto 0' : 'auto',
    });
  }
  zoomIn.onclick = () => zoomTo(scale * 1.5);
  zoomOut.onclick = () => zoomTo(scale / 1.5);
  // An enlarged image returns to its fitted size; otherwise the scale doubles, from 1 to 2 or from
  // 0.5 to 1.
  image.ondblclick = () => zoomTo(scale > 1 ? 1 : scale * 2);
}
