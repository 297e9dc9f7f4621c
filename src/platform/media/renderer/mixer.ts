import type { Mixer, Source } from './types';

interface Input {
  analyser: AnalyserNode;
  end(): void;
}

export function openMixer(): Mixer {
  // Only those elsewhere are to hear it. It mixes so many seconds at once; what a busy computer does later than that is lost.
  const options = { sampleRate: 48_000, latencyHint: 0.05, sinkId: { type: 'none' } } as AudioContextOptions;
  const context = new AudioContext(options);
  const mixed = context.createMediaStreamDestination();
  // Without any sound the track would say nothing, and players would wait for it.
  const silence = new ConstantSourceNode(context, { offset: 0 });
  silence.connect(mixed);
  silence.start();
  const inputs = new Map<Source, Input>();

  return {
    track: mixed.stream.getAudioTracks()[0]!,

    add(source) {
      const analyser = new AnalyserNode(context, { fftSize: 2048 });
      analyser.connect(mixed);
      let sound: MediaStreamAudioSourceNode | undefined;
      const follow = () => {
        sound?.disconnect();
        sound = source.track && context.createMediaStreamSource(new MediaStream([source.track]));
        sound?.connect(analyser);
      };
      const endFollowing = source.onChange(follow);
      follow();
      const end = () => {
        endFollowing();
        sound?.disconnect();
        analyser.disconnect();
        inputs.delete(source);
      };
      inputs.set(source, { analyser, end });
      return end;
    },

    levelOf(source) {
      const input = inputs.get(source);
      if (!input) return 0;
      const wave = new Float32Array(input.analyser.fftSize);
      input.analyser.getFloatTimeDomainData(wave);
      return Math.sqrt(wave.reduce((sum, value) => sum + value * value, 0) / wave.length);
    },

    close() {
      for (const { end } of inputs.values()) end();
      void context.close();
    },
  };
}
