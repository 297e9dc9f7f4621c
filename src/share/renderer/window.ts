import { createApp, h, shallowRef, type Component } from 'vue';
import { SHARE_LOOK, type ShareWindow, type ShareWindows } from '@/common/offers/share';
import { connect } from '@/platform/runtime/renderer';
import ShareBand from './ShareBand.vue';
import ShareBar from './ShareBar.vue';
import ShareTools from './ShareTools.vue';
import '@/renderer/styles/base.css';
import './window.css';

/* The page of every window around a shared screen. */

const VIEWS: Record<Exclude<ShareWindow, 'box'>, Component> = { bar: ShareBar, tools: ShareTools, band: ShareBand };

const page = await connect();
const { name, look: first } = page.handed as unknown as { name: keyof typeof VIEWS; look: ShareWindows[ShareWindow] };
const look = shallowRef(first);
page.on(SHARE_LOOK, (next) => (look.value = next));
// Some people press everything twice, and the second press would take the first one back.
addEventListener('click', (event) => event.detail > 1 && event.stopImmediatePropagation(), { capture: true });
createApp(() => h(VIEWS[name], { look: look.value })).mount(document.body);
