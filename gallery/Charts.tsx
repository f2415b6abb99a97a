/*
 * Draws a line chart and two ring charts from made-up figures, with a button that replaces them to
 * show the charts changing. One phase drives both the line and the ring.
 */
import { useState } from 'react';
import { CommonCard } from '../src/widgets/card/CommonCard.tsx';
import { Button } from '../src/widgets/control/Button.tsx';
import { DonutChart } from '../src/widgets/chart/DonutChart.tsx';
import { LineChart } from '../src/widgets/chart/LineChart.tsx';
import { Part, TopicPage } from './Part.tsx';

/**
 * Two sines add up to between -2 and 2, and the added 2 keeps y from 0 to 4.
 */
const samples = (phase: number) =>
  Array.from({ length: 24 }, (_, x) => ({ x, y: Math.sin(x / 2 + phase) + Math.sin(x * 1.7 + phase) + 2 }));

export function Charts() {
  const [phase, setPhase] = useState(0);
  const [points, setPoints] = useState(() => samples(0));
  const [shares, setShares] = useState([30, 70]);
  const change = () => {
    setPhase(phase + 1);
    setPoints(samples(phase + 1));
    // The first share runs through 1, 10, 100 and 1000 against a fixed 200, then starts again, so
    // it is at times a sliver and at times the larger part.
    setShares([10 ** (phase % 4), 200]);
  };
  const donut = (values: readonly number[]) =>
    values.map((value, index) => ({ value, color: index ? 'var(--primary)' : 'var(--tertiary)' }));
  return (
    <TopicPage>
      <Part title="Line">
        <CommonCard>
          <div style={{ height: 120 }}>
            <LineChart points={points} duration={300} />
          </div>
        </CommonCard>
      </Part>
      <Part title="Ring: shares, and nothing yet" isRow>
        <Donut data={donut(shares)} />
        <Donut data={donut([0, 0])} />
      </Part>
      <Button type="tonal" onPressed={change}>
        New figures
      </Button>
    </TopicPage>
  );
}

/**
 * `donut` builds a new array at each render, so the values are compared as text, such as “30,70”.
 * The chart keeps its old array until they differ; comparing the arrays themselves would set state
 * at every render without end.
 */
function Donut({ data }: { data: { value: number; color: string }[] }) {
  const key = data.map(({ value }) => value).join();
  const [shown, setShown] = useState({ key, data });
  if (shown.key !== key) setShown({ key, data });
  return (
    <div style={{ width: 120, height: 120 }}>
      <DonutChart data={shown.data} />
    </div>
  );
}
