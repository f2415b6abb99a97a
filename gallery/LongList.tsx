/*
 * Lays out 5000 numbered cards in rows of two and leaves it to the virtualizer to mount only the
 * rows near the visible part. The rows are built once, when the module loads.
 */
import { Virtualizer } from 'virtua';
import { CommonCard } from '../src/widgets/card/CommonCard.tsx';
import { TooltipText } from '../src/widgets/TooltipText.tsx';
import css from './LongList.module.css';

const count = 5000;
/**
 * Must divide `count`: with 3, the fractional length would be cut to 1666 rows and the last two
 * cards would be lost.
 */
const columns = 2;
/**
 * Row 0 is [0, 1], row 1 is [2, 3] and the last is [4998, 4999].
 */
const rows = Array.from({ length: count / columns }, (_, row) =>
  Array.from({ length: columns }, (_, column) => row * columns + column),
);

/** As many cards as a large subscription has proxies, for measuring scroll performance. */
export function LongList() {
  return (
    <div className={css.list} data-long-list tabIndex={0}>
      <Virtualizer data={rows}>
        {(row) => (
          <div key={row[0]} className={css.row}>
            {row.map((card) => (
              <CommonCard key={card} padding={12} onPressed={() => {}} isSelected={card === 3}>
                <TooltipText
                  lines={2}
                >{`🇭🇰 Hong Kong ${card + 1} · a name that needs two lines`}</TooltipText>
                <div className={css.details}>
                  <TooltipText>Shadowsocks</TooltipText>
                  <span>{(card * 37) % 400} ms</span>
                </div>
              </CommonCard>
            ))}
          </div>
        )}
      </Virtualizer>
    </div>
  );
}
