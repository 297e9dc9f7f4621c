import { loadAndCompile, loadLiteRt, Tensor } from '@litertjs/core';
import engineScript from '@litertjs/core/wasm/litert_wasm_internal.js?url&no-inline';
import engine from '@litertjs/core/wasm/litert_wasm_internal.wasm?url&no-inline';
import modelFile from '@mediapipe/selfie_segmentation/selfie_segmentation_landscape.tflite?url&no-inline';

/** What the model takes. */
const [WIDTH, HEIGHT] = [256, 144];

/** Opacities of the model at which nothing and all is taken for the person: without a rim of the room around them. */
const [UNSURE, SURE] = [0.35, 0.85];

const addressOf = (file: string) => new URL(file, self.location.href).href;

/** Finds the person in a picture. */
export async function loadPersonFinder(): Promise<(picture: OffscreenCanvas) => Promise<OffscreenCanvas>> {
  // Otherwise the engine seeks its file beside this script, and tells all that it does.
  Object.assign(self, { Module: { locateFile: () => addressOf(engine), print() {}, printErr() {} } });
  // It would open the graphics card and not use it.
  Object.defineProperty(navigator, 'gpu', { value: undefined });
  await loadLiteRt(addressOf(engineScript));
  const model = await loadAndCompile(addressOf(modelFile), { accelerator: 'wasm' });

  const canvas = new OffscreenCanvas(WIDTH, HEIGHT);
  const context = canvas.getContext('2d', { willReadFrequently: true })!;
  context.globalCompositeOperation = 'copy';
  const colours = new Float32Array(WIDTH * HEIGHT * 3);

  /** Gives a canvas that is as opaque as each place belongs to the person. The next call changes it. */
  return async (picture) => {
    context.drawImage(picture, 0, 0, WIDTH, HEIGHT);
    const image = context.getImageData(0, 0, WIDTH, HEIGHT);
    const { data } = image;
    for (let from = 0, to = 0; from < data.length; from += 4) {
      colours[to++] = data[from]! / 255;
      colours[to++] = data[from + 1]! / 255;
      colours[to++] = data[from + 2]! / 255;
    }
    const input = new Tensor(colours, [1, HEIGHT, WIDTH, 3]);
    const [output] = await model.run(input);
    const person = output!.toTypedArray();
    for (let place = 0; place < person.length; place++) data[4 * place + 3] = (255 * (Number(person[place]) - UNSURE)) / (SURE - UNSURE);
    input.delete();
    output!.delete();
    context.putImageData(image, 0, 0);
    return canvas;
  };
}
