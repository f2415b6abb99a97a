/*
 * Shows the widgets for loading, progress, subscriptions, group icons and empty lists with sample
 * values. The component holds no state, and the loading and progress widgets appear both with a
 * value and without one.
 */
import { now } from '../values/time.ts';
import { SubscriptionInfo } from '../src/models/profile.ts';
import { CommonTargetIcon } from '../src/widgets/CommonTargetIcon.tsx';
import {
  CommonCircleLoading,
  ProgressBar,
  ProgressRing,
} from '../src/widgets/status/CommonCircleLoading.tsx';
import { NullStatus } from '../src/widgets/status/NullStatus.tsx';
import { LastUpdateTimeText, SubscriptionInfoView } from '../src/widgets/status/SubscriptionInfoView.tsx';
import { Part, TopicPage } from './Part.tsx';
import css from './Status.module.css';

/**
 * A bigint, 1,073,741,824. Arithmetic that mixes bigints and numbers throws, so its factors are
 * written as 4n and 9n.
 */
const gigabyte = 2n ** 30n;
/**
 * Inline data, so the icon needs no network request.
 */
const greenPixel =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';
/**
 * `as const` keeps the literal names as the type, where a plain array would widen to string.
 */
const pictures = ['log', 'proxy', 'data', 'profile', 'script', 'rule', 'connection'] as const;

export function Status() {
  // Upload and download make 2 of 4 gigabytes, half the total. The second view copies this object
  // with an upload of 9, which makes 10 of 4 and so shows a quota that is exceeded.
  const info = SubscriptionInfo({ upload: gigabyte, download: gigabyte, total: 4n * gigabyte });
  return (
    <TopicPage>
      <Part title="Loading" isRow>
        <div className={css.star}>
          <CommonCircleLoading />
        </div>
        <ProgressRing />
        <ProgressRing value={0.3} />
      </Part>
      <Part title="Progress">
        <ProgressBar />
        <ProgressBar value={0.6} />
      </Part>
      <Part title="Subscription">
        <SubscriptionInfoView info={info} />
        <SubscriptionInfoView info={{ ...info, upload: 9n * gigabyte, expire: 1893456000n }} />
        <p>
          <LastUpdateTimeText time={{ ...now(), us: now().us - 61 * 60e6 }} />
        </p>
      </Part>
      <Part title="Icon of a group: a picture, and none" isRow>
        <CommonTargetIcon src={greenPixel} size={32} />
        <CommonTargetIcon src="" size={32} />
      </Part>
      <Part title="Empty lists">
        <div className={css.pictures}>
          {pictures.map((picture) => (
            <NullStatus key={picture} picture={picture} label={`No ${picture} yet`} />
          ))}
        </div>
      </Part>
    </TopicPage>
  );
}
