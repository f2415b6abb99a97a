import { readFile } from 'node:fs/promises';
import type { AxeResults } from 'axe-core';
import type { Page } from 'playwright-core';

/** The serious and critical accessibility violations on the current screen, with the elements affected. */
export async function axeViolations(page: Page): Promise<string[]> {
  if (!(await page.evaluate("'axe' in window")))
    await page.evaluate(await readFile('node_modules/axe-core/axe.min.js', 'utf8'));
  const violations = [
    ...(await run(page, { rules: { 'color-contrast': { enabled: false } } })),
    ...(await contrastViolations(page)),
  ];
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .map(
      ({ id, nodes }) =>
        `${id}: ${nodes.map(({ html, failureSummary }) => `${html} ${failureSummary}`).join('\n')}`,
    );
}

async function run(page: Page, options: object, exclude: string[] = []): Promise<AxeResults['violations']> {
  const given = JSON.stringify({ resultTypes: ['violations'], ...options });
  const call = `axe.run(${JSON.stringify({ exclude })}, ${given})`;
  return (await page.evaluate<AxeResults>(call)).violations;
}

/**
 * axe skips text below the transparent button that covers a card, on a gradient, and above a pseudo-element. So it gets to
 * see no such button, the first colour of the gradient, and no pseudo-element. What a guest sees dimmed is meant to look
 * faint.
 */
async function contrastViolations(page: Page) {
  const undo = await page.evaluateHandle(simplifyBackgrounds);
  try {
    const checks = { 'color-contrast': { options: { ignorePseudo: true } } };
    return await run(page, { runOnly: ['color-contrast'], checks }, ['[data-dimmed]']);
  } finally {
    await undo.evaluate((restore) => restore());
  }
}

/** Runs in the page. Returns the function that undoes it. */
function simplifyBackgrounds(): () => void {
  const before = new Map<HTMLElement, string>();
  for (const element of document.querySelectorAll<HTMLElement>('body *')) {
    const [firstColor] = /(rgb|color)a?\([^)]+\)/.exec(getComputedStyle(element).backgroundImage) ?? [];
    const isCover = element.matches('button:empty');
    if (!firstColor && !isCover) continue;
    before.set(element, element.style.cssText);
    if (isCover) element.style.visibility = 'hidden';
    else element.style.background = firstColor!;
  }
  return () => {
    for (const [element, style] of before) element.style.cssText = style;
  };
}
