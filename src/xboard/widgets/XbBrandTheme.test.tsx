/*
 * Renders text-bearing widgets of the panel in four brand colours, each in light and in dark, and
 * has axe measure the contrast.
 */
import infoIcon from '@material-design-icons/svg/outlined/info.svg?raw';
import axe from 'axe-core';
import { expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { connectComponentHost } from '../../../testing/component-host.ts';
import { showXbPage } from '../../../testing/panel/show-xb-page.tsx';
import { XbButton } from './XbButton.tsx';
import { XbCard, XbInfoCard, XbSelectableOption } from './XbCard.tsx';
import { XbKeyValueRow } from './XbListCard.tsx';
import { XbTag } from './XbTag.tsx';

/**
 * Keeps the buttons enabled: axe's contrast rule passes over disabled controls.
 */
const press = () => {};

test.each(['FFC107', '2E9BFF', 'E53935', '111827'])(
  'text is readable with the brand colour %s, light and dark',
  async (color) => {
    // Connected inside the test, not once per file, because the brand colour differs from row to
    // row.
    const host = await connectComponentHost({ brand: { BRAND_COLOR: color } });
    onTestFinished(() => host.stop());
    for (const dark of [false, true]) {
      const { screen } = await showXbPage(
        <>
          <XbButton onPressed={press}>Filled</XbButton>
          <XbButton type="outlined" onPressed={press}>
            Outlined
          </XbButton>
          <XbInfoCard icon={infoIcon} text="Note" />
          <XbCard>
            <XbTag text="Tag" />
            <XbKeyValueRow isEmphasized label="Total" value="1" />
            <XbSelectableOption isSelected badge="Badge">
              Option
            </XbSelectableOption>
          </XbCard>
        </>,
        { theme: { dark } },
      );
      await expect.element(page.getByText('Filled')).toBeVisible();
      const { violations } = await axe.run(screen.container, { runOnly: ['color-contrast'] });
      // Comparing the summaries instead of a count makes a failure print the elements' colours and
      // ratios.
      expect(violations.flatMap(({ nodes }) => nodes.map(({ failureSummary }) => failureSummary))).toEqual(
        [],
      );
      // Otherwise the dark pass would find two elements with the text "Filled", and the locator
      // needs exactly one.
      await screen.unmount();
    }
  },
);
