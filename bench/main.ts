/** `npm run bench [TOPIC …]`: prints each figure with its bound, and fails if one is missed. */
import type { Figure } from './figure.ts';

/**
 * Modules are imported only when their topic runs, so one topic does not pay for another's setup,
 * such as the 20,000 rules that database.ts builds on import. The order here is the order of the
 * runs.
 */
const topics: Record<string, () => Promise<Figure[]>> = {
  bridge: async () => (await import('./bridge.ts')).bridgeFigures(),
  tasks: async () => (await import('./tasks.ts')).taskFigures(),
  backup: async () => (await import('./backup.ts')).backupFigures(),
  core: async () => (await import('./core.ts')).coreFigures(),
  database: async () => (await import('./database.ts')).databaseFigures(),
  widgets: async () => (await import('./widgets.ts')).widgetFigures(),
  page: async () => (await import('./page.ts')).pageFigures(),
  shell: async () => (await import('./shell.ts')).shellFigures(),
  distance: async () => (await import('./distance.ts')).distanceFigures(),
  traffic: async () => (await import('./traffic.ts')).trafficFigures(),
  start: async () => (await import('./start-command.ts')).startFigures(),
  proxies: async () => (await import('./proxies.ts')).proxiesFigures(),
  overwrite: async () => (await import('./overwrite.ts')).overwriteFigures(),
  subscription: async () => (await import('./subscription.ts')).subscriptionFigures(),
  tutorial: async () => (await import('./tutorial.ts')).tutorialFigures(),
  models: async () => (await import('./models.ts')).modelFigures(),
};

/**
 * A missing limit becomes infinite and so always holds. Both limits are inclusive, and NaN fails
 * either comparison.
 */
const isKept = ({ value, bound = Infinity, atLeast = -Infinity }: Figure) =>
  value <= bound && value >= atLeast;

function line(figure: Figure): string {
  const { name, value, bound, atLeast } = figure;
  // If a figure had both limits, only the upper one would be printed, though `isKept` checks both.
  const limit =
    bound !== undefined ? ` (at most ${bound})` : atLeast !== undefined ? ` (at least ${atLeast})` : '';
  // `Number` turns the exponent form back into plain digits: 1234 becomes "1.23e+3", then 1230.
  // The check uses the unrounded value, so 2.004 with a bound of 2 prints as 2 and is still marked
  // broken.
  return `${name}: ${Number(value.toPrecision(3))}${limit}${isKept(figure) ? '' : '  <-- broken'}`;
}

const wanted = process.argv.slice(2);
let areAllKept = true;
for (const [topic, measure] of Object.entries(topics)) {
  if (wanted.length > 0 && !wanted.includes(topic)) continue;
  // Topics run one after another, so they do not compete for the CPU while being timed.
  for (const figure of await measure()) {
    console.log(line(figure));
    // Once false, this stays false, but the loop goes on, so a missed bound does not hide the
    // later figures.
    areAllKept &&= isKept(figure);
  }
}
process.exit(areAllKept ? 0 : 1);
