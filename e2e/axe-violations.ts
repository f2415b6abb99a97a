import { readFile } from 'node:fs/promises';
import type { AxeResults, NodeResult } from 'axe-core';
import type { Page } from 'playwright-core';

/** The serious and critical accessibility violations on the current screen, with the elements affected. */
export async function axeViolations(
  page: Page,
  acceptedContrasts: readonly string[] = [],
): Promise<string[]> {
  if (!(await page.evaluate("'axe' in window")))
    await page.evaluate(await readFile('node_modules/axe-core/axe.min.js', 'utf8'));
  const { violations } = await page.evaluate<AxeResults>(
    "axe.run(document, { resultTypes: ['violations'] })",
  );
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .map(({ id, nodes }) => ({
      id,
      nodes: nodes.filter((node) => id !== 'color-contrast' || !acceptedContrasts.includes(colorsOf(node))),
    }))
    .filter(({ nodes }) => nodes.length > 0)
    .map(
      ({ id, nodes }) =>
        `${id}: ${nodes.map(({ html, failureSummary }) => `${html} ${failureSummary}`).join('\n')}`,
    );
}

function colorsOf({ any: [check] }: NodeResult): string {
  const { fgColor, bgColor } = check!.data as { fgColor: string; bgColor: string };
  return `${fgColor} on ${bgColor}`;
}
