import type { RouteLocationNormalized } from 'vue-router';
import { BY_ITSELF } from '@/renderer/focusOnPage';
import { CHAT_TYPE } from '../../common/messageValues';
import { chatRoute } from '../routes';
import { neighbourOf } from '../store/conversations';
import type { SocialParts } from './parts';

/**
 * Chats that go with their friend or group. Another one opens in the place of the open one only where the user has deleted
 * it in this window: whoever is writing while that happens elsewhere would write to somebody else.
 */
export class DeletedChats {
  readonly #here = new Set<string>();

  constructor(private readonly parts: Pick<SocialParts, 'store' | 'router'>) {}

  /** The user deletes the chat with this work. The server may tell of it before it answers. */
  async byUser<T>(id: string, work: () => Promise<T>): Promise<T> {
    this.#here.add(id);
    try {
      return await work();
    } finally {
      this.#here.delete(id);
    }
  }

  /** Deletes the conversation with everything in it, and closes it. */
  async delete(id: string): Promise<void> {
    const { router, store } = this.parts;
    const chats = store.conversationListSpec.filter(({ chatType }) => chatType !== CHAT_TYPE.ASSISTANT);
    const next = this.#here.has(id) ? neighbourOf(chats, id) : undefined;
    const { currentRoute } = router;
    const isOpen = () => currentRoute.value.params.id === id && currentRoute.value.matched.some(({ name }) => name === 'imChatView');
    if (store.selectConversationItem?.userId === id) {
      store.saveSelectConversationItem(next ? { chatType: next.chatType, userId: next.userId } : null);
    }
    // Nothing more is written there while it is being deleted, nor in the next chat what was meant for this one.
    const way = { ...(next ? chatRoute(next) : { name: 'imsNoMessage' }), state: BY_ITSELF };
    let latest: RouteLocationNormalized | undefined;
    const stop = router.beforeEach((to) => void (latest = to));
    try {
      // The drawer beside the chat may close at the same moment, and its way back to the chat would be the later one.
      while (isOpen() && (!latest || latest.params.id === id)) await router.push(way);
    } finally {
      stop();
    }
    await store.deleteConversation(id);
  }
}
