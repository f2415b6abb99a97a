import axe from 'axe-core';
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { Gallery, topicNames } from '../../gallery/Gallery.tsx';

test.each(topicNames)('everybody can use what the gallery shows of %s', async (topic) => {
  for (const isDark of [false, true]) {
    const screen = await render(
      <div style={{ height: 800 }}>
        <Gallery topic={topic} isDark={isDark} />
      </div>,
    );
    const { violations } = await axe.run(screen.container);
    const serious = violations.filter(({ impact }) => impact === 'serious' || impact === 'critical');
    expect(serious.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`))).toEqual([]);
    await screen.unmount();
  }
});
