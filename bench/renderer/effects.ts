import { openCamera } from '@/platform/media/renderer/camera';
import { openViews } from '@/platform/media/renderer/views';
import { connect } from '@/platform/runtime/renderer';
import { RESULT } from '../messages';

/** Milliseconds. */
const LENGTH = 5_000;

const page = await connect();
const place = document.getElementById('app')!;
place.style.cssText = 'width: 640px; height: 360px';

const camera = openCamera({ info: () => undefined, error: console.error });
openViews().show(camera, place);
const video = place.querySelector('video')!;

/** Milliseconds from one picture to the next. */
async function measure(): Promise<number> {
  const next = () => new Promise<number>((resolve) => video.requestVideoFrameCallback(resolve));
  const start = await next();
  for (let pictures = 1; ; pictures++) {
    const now = await next();
    if (now - start > LENGTH) return (now - start) / pictures;
  }
}

await camera.turnOn();
const bare = await measure();
await camera.setEffects({ background: { blur: 22 } });
const blurred = await measure();
page.send(RESULT, { bare, blurred });
