import { h, type FunctionalComponent } from 'vue';
import { drawnEmotions, emotionPicture } from '@/common/emotion';

/** Somebody's text: as it is, but for the emoji, which are pictures. */
export const EmotionText: FunctionalComponent<{ text: string }> = ({ text }) =>
  drawnEmotions(text).map((part) =>
    typeof part === 'string'
      ? part
      : h('img', { class: 'chat__meme', 'data-index': part.id, src: emotionPicture(part), alt: part.character }),
  );
EmotionText.props = ['text'];
