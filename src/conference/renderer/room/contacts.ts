import { computed, reactive, ref, shallowRef } from 'vue';
import type { ContactItem } from '@/common/offers/im';
import type { UserMediaInfo } from '@/platform/media/renderer/conference';
import { getContacts } from '../invitation/contacts';

/** The person's friends, by whose names the room calls people. */
export function createContacts() {
  const contactList = shallowRef<readonly ContactItem[]>([]);
  const isLoading = ref(false);
  const remarkNames = computed(() => new Map(contactList.value.map(({ frdUID, remarkName }) => [frdUID, remarkName])));

  return reactive({
    contactList,
    isLoading,

    async getContactList(): Promise<void> {
      isLoading.value = true;
      contactList.value = await getContacts();
      isLoading.value = false;
    },

    /** The name that the person gave to somebody counts until that one takes another name in the meeting. */
    nameOf: ({ userId, nickname, nicknameChanged }: UserMediaInfo): string =>
      (!nicknameChanged && remarkNames.value.get(userId)) || nickname,
  });
}

export type Contacts = ReturnType<typeof createContacts>;
