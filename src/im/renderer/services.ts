import { serviceKey } from '@/framework/common/service';
import type { Contact } from './contacts/contact';
import type { Messaging } from './messaging';

/** What this window's injector has of messaging. */
export const IM_SERVICE = serviceKey<Messaging>('IMService');
export const CONTACT = serviceKey<Contact>('Contact');
