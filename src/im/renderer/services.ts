import { serviceKey } from '@/framework/common/service';
import type { Messaging } from './messaging';
import type { Contact } from './people/contact';

/** What this window's injector has of messaging. */
export const IM_SERVICE = serviceKey<Messaging>('IMService');
export const CONTACT = serviceKey<Contact>('Contact');
