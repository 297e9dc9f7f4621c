import type { Connection as SocketConnection } from '@/platform/socket/renderer/connection';
import type { Requests } from '../common/protocol';

/** A connection to the message server. */
export type Connection = SocketConnection<Requests>;
