/*
 * Drives the scan page with a fake camera: a canvas on which a timer keeps drawing a QR code,
 * captured as a media stream. The page's own capture and decoding run on it, so the tests see only
 * the value the page closes with and the states of the camera tracks.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { ScanPage } from './ScanPage.tsx';
import { showPage } from '../../testing/show-page.tsx';

/** QR codes: each row of modules is a bit mask, written in base 36. */
const urlCode =
  'jv9mn a7tq9 ej7fh eiyjh el8il a6ssh jvfy7 21vk i0ooj ctugb e7hjh 9golk hpc8x ml0j jc6kt 4t2d4 gs3ci 26tt jugcx a7qc3 ej7qr ejc0m ekssb a7yr4 jvrd5';
const hello =
  '18n0f mzi9 wp5p wspp wpjx mxc1 18prz 1kw 18696 wgjx cd4e 171e4 91r5 4yx 18p7a mw5a wrde wsfc wr50 mz8c 18qhe';

/** Fakes a camera that shows the code centred at `x`. Mutate the returned `sight` to change the image. */
function showToCamera(code: string, x = 240) {
  // The timer reads this object at each drawing, so a test can change the picture while the camera
  // runs.
  const sight = { code, x };
  const canvas = document.createElement('canvas');
  [canvas.width, canvas.height] = [480, 960];
  const timer = setInterval(() => draw(canvas, sight), 50);
  onTestFinished(() => clearInterval(timer));
  // Collects the tracks of all `getUserMedia` calls, so a camera that was stopped and started
  // again appears as two entries.
  const tracks: MediaStreamTrack[] = [];
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(async () => {
    const stream = canvas.captureStream();
    tracks.push(...stream.getTracks());
    return stream;
  });
  return { sight, states: () => tracks.map(({ readyState }) => readyState) };
}

function draw(canvas: HTMLCanvasElement, { code, x }: { code: string; x: number }) {
  const context = canvas.getContext('2d')!;
  const rows = code.split(' ').map((row) => parseInt(row, 36));
  const square = 6;
  // A code of 25 rows is 150 pixels wide and starts at 165 when centred at 240.
  const start = x - (rows.length * square) / 2;
  context.fillStyle = 'white';
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.fillStyle = 'black';
  // The highest bit of a row is its leftmost module: with 25 rows, column 0 tests bit 24. An empty
  // code parses to NaN, which has no bits set, so the picture stays white.
  for (const [y, row] of rows.entries())
    for (let i = 0; i < rows.length; i++)
      if (row & (1 << (rows.length - 1 - i)))
        context.fillRect(start + i * square, 400 + y * square, square, square);
}

// Otherwise the fake camera and a faked `document.hidden` would leak into the next test.
afterEach(() => void vi.restoreAllMocks());

test.each([
  ['a URL', urlCode, 'https://site.test/a'],
  ['any other text', hello, undefined],
])('a code with %s closes the page, and the camera stops', async (_name, code, result) => {
  const { states } = showToCamera(code);
  const { closed } = await showPage(<ScanPage />);
  expect(await closed).toBe(result);
  // The camera stops when the page unmounts, which may come after `closed` resolves, so poll for
  // it.
  await expect.poll(states).toEqual(['ended']);
});

test('neither a code outside the frame nor a failed capture ends the scan', async () => {
  // Only the first capture fails; later calls reach the real function.
  const looks = vi.spyOn(window, 'createImageBitmap').mockRejectedValueOnce(new Error('No picture yet'));
  const { sight } = showToCamera(hello, 70);
  const { closed } = await showPage(<ScanPage />);
  // More than six captures prove that the loop went on after the failure and after pictures with
  // the code off to the side.
  await expect.poll(() => looks.mock.calls.length).toBeGreaterThan(6);
  Object.assign(sight, { code: urlCode, x: 240 });
  expect(await closed).toBe('https://site.test/a');
});

test('the camera stops in the background and resumes scanning in the foreground', async () => {
  // Starts with a blank picture, so that the page cannot close before it has been in the
  // background.
  const { sight, states } = showToCamera('');
  const { closed } = await showPage(<ScanPage />);
  const setHidden = (isHidden: boolean) => {
    vi.spyOn(document, 'hidden', 'get').mockReturnValue(isHidden);
    document.dispatchEvent(new Event('visibilitychange'));
  };
  await expect.poll(states).toEqual(['live']);
  setHidden(true);
  await expect.poll(states).toEqual(['ended']);
  setHidden(false);
  // The code appears only now, so finding it proves that a new camera feeds the scan.
  sight.code = urlCode;
  expect(await closed).toBe('https://site.test/a');
});

test('without a camera the page shows an error, and an image can still be chosen', async () => {
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockRejectedValue(new Error());
  await showPage(<ScanPage />);
  await expect.element(page.getByRole('alert')).toHaveTextContent('The camera cannot be used');
  await expect.element(page.getByRole('button', { name: 'Light' })).toBeDisabled();
  await expect.element(page.getByRole('button', { name: 'Choose a picture' })).toBeEnabled();
});
