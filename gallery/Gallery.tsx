/*
 * Frames the sample pages with a theme, navigation, dialogs and status messages, and offers
 * controls for topic, brightness and text size. The view starts from the URL hash, and each change
 * is written back to it, so a reload or a copied address shows the same view. Texts are set to
 * English when the module loads.
 */
import { getDefaultStore } from 'jotai';
import { useState } from 'react';
import { en } from '../src/l10n/en.ts';
import { appLocalizationsProvider } from '../src/l10n/localizations.ts';
import { NavigatorView } from '../src/navigation/NavigatorView.tsx';
import { Theme } from '../src/theme/Theme.tsx';
import { Slider } from '../src/widgets/control/Switch.tsx';
import { CommonTabBar } from '../src/widgets/control/CommonTabBar.tsx';
import { MessageDialogs } from '../src/widgets/dialog/MessageDialogs.tsx';
import { StatusMessages } from '../src/widgets/status/StatusMessages.tsx';
import { Cards } from './Cards.tsx';
import { Charts } from './Charts.tsx';
import { Colors } from './Colors.tsx';
import { Controls } from './Controls.tsx';
import { Grids } from './Grids.tsx';
import { Lists } from './Lists.tsx';
import { LongList } from './LongList.tsx';
import { Pages } from './Pages.tsx';
import { Status } from './Status.tsx';
import { Texts } from './Texts.tsx';
import css from './Gallery.module.css';

// Runs at import, before any component renders, so widgets find their texts at the first render.
// It writes to the default store, which components use when no other is provided.
getDefaultStore().set(appLocalizationsProvider, en);

/**
 * The keys serve as button labels and as names in the URL, and their order is the order of the
 * buttons. A key must not contain a comma, which separates the parts of the hash.
 */
const topics = {
  controls: Controls,
  texts: Texts,
  cards: Cards,
  lists: Lists,
  pages: Pages,
  grids: Grids,
  charts: Charts,
  colors: Colors,
  status: Status,
  'long list': LongList,
};
export type TopicName = keyof typeof topics;
/**
 * `Object.keys` is typed as plain strings, so the cast restores the names.
 */
export const topicNames = Object.keys(topics) as TopicName[];

interface View {
  topic: TopicName;
  isDark: boolean;
  textScale: number;
}

/** Reads the initial view from the URL hash, such as `#lists,dark,1.4`. */
function viewFromUrl(): View {
  // Decoding turns “long%20list” back into its key. For `#lists,dark,1.4` the options are “dark”
  // and “1.4”; “dark” is not a number, so the scale is 1.4. An empty hash or unknown topic gives
  // the controls, and a missing or zero scale gives 1.
  const [topic = '', ...options] = decodeURIComponent(location.hash).slice(1).split(',');
  return {
    topic: topicNames.find((name) => name === topic) ?? 'controls',
    isDark: options.includes('dark'),
    textScale: Number(options.find((option) => Number(option))) || 1,
  };
}

/**
 * Props win over the hash, but both are read only for the first render. Later changes to either do
 * not alter the view.
 */
export function Gallery(initial: Partial<View>) {
  const [view, setView] = useState<View>(() => ({ ...viewFromUrl(), ...initial }));
  const { topic, isDark, textScale } = view;
  const Topic = topics[topic];
  const change = (part: Partial<View>) => {
    const next = { ...view, ...part };
    // Replacing the entry adds no step to the history, so going back does not walk through old
    // views. Dark cards at normal size give `#cards,dark,1`.
    history.replaceState(null, '', `#${next.topic}${next.isDark ? ',dark' : ''},${next.textScale}`);
    setView(next);
  };
  return (
    <Theme seed={0xff665390} variant="content" dark={isDark} textScale={textScale}>
      <NavigatorView>
        <div className={css.gallery}>
          <header className={css.bar}>
            <nav className={css.topics}>
              {topicNames.map((name) => (
                <button
                  key={name}
                  type="button"
                  className={css.topic}
                  aria-current={name === topic ? 'page' : undefined}
                  onClick={() => change({ topic: name })}
                >
                  {name}
                </button>
              ))}
            </nav>
            <div className={css.settings}>
              <CommonTabBar
                label="Brightness"
                segments={[
                  ['light', 'Light'],
                  ['dark', 'Dark'],
                ]}
                value={isDark ? 'dark' : 'light'}
                onChanged={(value) => change({ isDark: value === 'dark' })}
              />
              <Slider
                label="Text size"
                min={0.8}
                max={1.4}
                step={0.1}
                value={textScale}
                onChanged={(value) => change({ textScale: value })}
              />
            </div>
          </header>
          <main className={css.content} tabIndex={0}>
            <Topic key={topic} />
          </main>
        </div>
        <MessageDialogs />
      </NavigatorView>
      <StatusMessages />
    </Theme>
  );
}
