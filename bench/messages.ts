import { serviceKey } from '@/framework/common/service';
import { channel } from '@/platform/runtime/common/channel';

/** What a page has measured. */
export const RESULT = channel<[values: Record<string, number>]>('bench-result');

/** The least that a service can do. */
export const ECHO = serviceKey<{ echo(text: string): string }>('bench-echo');
