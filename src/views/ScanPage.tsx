/** Camera page that scans a QR code. Closes with the URL, or with undefined if the code is not a URL. */
import closeIcon from '@material-design-icons/svg/filled/close.svg?raw';
import lightOffIcon from '@material-design-icons/svg/filled/flash_off.svg?raw';
import lightOnIcon from '@material-design-icons/svg/filled/flash_on.svg?raw';
import pictureIcon from '@material-design-icons/svg/filled/photo_library.svg?raw';
import { useAtomValue } from 'jotai';
import { useEffect, useEffectEvent, useRef, useState, type RefObject } from 'react';
import { profilesActionProvider } from '../actions/profiles/profiles-action.ts';
import { safeRun } from '../actions/safe-run.ts';
import { isUrl } from '../common/http/url.ts';
import { readQrCode } from '../common/qr-code.ts';
import { useAppLocalizations } from '../l10n/localizations.ts';
import { onVisibilityChange } from '../native/lifecycle.ts';
import { useRoute } from '../navigation/NavigatorView.tsx';
import { Icon } from '../widgets/Icon.tsx';
import css from './ScanPage.module.css';

/**
 * `useCamera` puts the stream into the video element and `useCodes` reads pictures from that
 * element; the two share nothing else. A scan, the close button and the picture button work
 * independently, so a picture can be chosen without a camera.
 */
export function ScanPage() {
  const texts = useAppLocalizations();
  const route = useRoute();
  const profiles = useAtomValue(profilesActionProvider);
  const video = useRef<HTMLVideoElement>(null);
  const frame = useRef<HTMLDivElement>(null);
  const camera = useCamera(video);
  useCodes(video, frame, (text) => route?.close(isUrl(text) ? text : undefined));
  return (
    <div className={css.page}>
      <video ref={video} className={css.video} autoPlay muted playsInline />
      <div ref={frame} className={css.frame}>
        {camera === 'none' && <p role="alert">{texts.noCamera}</p>}
      </div>
      <header className={css.bar}>
        <button type="button" className={css.close} aria-label={texts.close} onClick={() => route?.close()}>
          <Icon svg={closeIcon} size={32} />
        </button>
        <Light track={typeof camera === 'object' ? camera : undefined} />
      </header>
      <button
        type="button"
        className={css.picture}
        aria-label={texts.choosePicture}
        onClick={() => void profiles.addProfileFromQrCode()}
      >
        <Icon svg={pictureIcon} size={32} />
      </button>
    </div>
  );
}

function Light({ track }: { track: MediaStreamTrack | undefined }) {
  const texts = useAppLocalizations();
  // Holds the track whose light is on, not a boolean. When the camera restarts, the new track
  // differs from this one, so the button shows "off" without a reset.
  const [shining, setShining] = useState<MediaStreamTrack>();
  const isOn = track !== undefined && shining === track;
  // Many cameras have no light. The button is disabled for those and while there is no track.
  const canShine = track !== undefined && 'torch' in track.getCapabilities();
  const toggle = async () => {
    // Wait for the camera before changing the state: if it refuses, the button keeps showing the
    // old state. The cast is needed because the DOM types do not know `torch`.
    await track?.applyConstraints({ advanced: [{ torch: !isOn } as MediaTrackConstraintSet] });
    setShining(isOn ? undefined : track);
  };
  return (
    <button
      type="button"
      className={css.light}
      aria-label={texts.torch}
      aria-pressed={isOn}
      disabled={!canShine}
      onClick={() => void safeRun(toggle)}
    >
      <Icon svg={isOn ? lightOnIcon : lightOffIcon} />
    </button>
  );
}

/** Runs the camera while the page is visible. Returns 'none' if there is no camera or access is denied. */
function useCamera(video: RefObject<HTMLVideoElement | null>) {
  // Undefined until the first camera answers, so the error does not flash up while permission is
  // being asked.
  const [camera, setCamera] = useState<MediaStreamTrack | 'none'>();
  useEffect(() => {
    let stop = () => {};
    // Stops the previous camera before starting another, so repeated visibility events never leave
    // two running. In the background `stop` becomes a no-op, as nothing is left to stop.
    const follow = () => {
      stop();
      stop = document.hidden ? () => {} : startCamera(video.current!, setCamera);
    };
    follow();
    const stopListening = onVisibilityChange(follow);
    return () => {
      // Without this, a later visibility change would start a camera for a page that is gone.
      stopListening();
      stop();
    };
  }, [video]);
  return camera;
}

/**
 * Returns the stop function at once, while the request for the camera may still be waiting for the
 * user's permission.
 */
function startCamera(video: HTMLVideoElement, notify: (camera: MediaStreamTrack | 'none') => void) {
  let isWanted = true;
  let stream: MediaStream | undefined;
  const stop = () => {
    isWanted = false;
    for (const track of stream?.getTracks() ?? []) track.stop();
  };
  const start = async () => {
    stream = await navigator.mediaDevices.getUserMedia({ video: { facingMode: 'environment' } });
    // `stop` may have run during the wait, when there was no stream to stop yet. Stop it now, or
    // the camera would stay on with nobody holding it.
    if (!isWanted) return stop();
    video.srcObject = stream;
    notify(stream.getVideoTracks()[0]!);
  };
  // A failure after `stop` concerns nobody, so it is not reported.
  start().catch(() => isWanted && notify('none'));
  return stop;
}

/** Interval between two scans, in milliseconds. */
const pause = 150;

/** Calls `onFound` with the first code detected inside the frame. */
function useCodes(
  video: RefObject<HTMLVideoElement | null>,
  frame: RefObject<HTMLElement | null>,
  onFound: (text: string) => void,
) {
  // Calls the latest `onFound` without being a dependency of the effect. The caller passes a new
  // function in each render, which would otherwise restart the scan each time.
  const found = useEffectEvent(onFound);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>;
    let isWanted = true;
    // Schedules the next scan only after the current one has finished, so slow decoding never
    // makes scans overlap. A found text ends the loop, so `onFound` is called once.
    const look = async () => {
      // A camera that is starting or stopping has no image; retry on the next scan.
      const text = await codeInside(video.current!, frame.current!).catch(() => null);
      // Clearing the timer cannot stop a scan that is already decoding, so check again after the
      // wait.
      if (!isWanted) return;
      if (text) found(text);
      else timer = setTimeout(() => void look(), pause);
    };
    void look();
    return () => {
      isWanted = false;
      clearTimeout(timer);
    };
  }, [video, frame]);
}

async function codeInside(video: HTMLVideoElement, frame: HTMLElement): Promise<string | null> {
  const part = partInside(video, frame);
  if (!part) return null;
  const picture = await createImageBitmap(video, ...part);
  // The bitmap holds its pixels outside the JavaScript heap. Release it after each scan, whether
  // decoding succeeds or fails, but not before it has settled.
  return readQrCode(picture).finally(() => picture.close());
}

/** Returns the region of the video inside the frame. The video covers the page, and both are centred. */
function partInside(video: HTMLVideoElement, frame: HTMLElement) {
  const { videoWidth: width, videoHeight: height, clientWidth, clientHeight } = video;
  // The video has no size until its first metadata arrives, and dividing by zero would give a
  // useless region.
  if (width === 0 || clientWidth === 0) return null;
  // Covering uses the larger ratio; the excess is cut off. A 480 × 960 video on a 400 × 900 page
  // has ratios 0.83 and 0.9375, so a frame 300 wide spans 300 / 0.9375 = 320 video pixels, and the
  // region starts at (80, 320).
  const scale = Math.max(clientWidth / width, clientHeight / height);
  // The frame is taken to be square: its width serves for both sides.
  const side = frame.offsetWidth / scale;
  return [(width - side) / 2, (height - side) / 2, side, side] as const;
}
