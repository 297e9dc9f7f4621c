import { once } from 'node:events';
import { connect, createServer, type AddressInfo } from 'node:net';

/** Keeps a port from everybody until the given function is called. Whoever connects to it is refused meanwhile. */
export async function holdPort(localPort: number): Promise<() => void> {
  const partner = createServer().listen(0, '127.0.0.1');
  await once(partner, 'listening');
  const { port } = partner.address() as AddressInfo;
  const holder = connect({ port, host: '127.0.0.1', localAddress: '127.0.0.1', localPort });
  await once(holder, 'connect');
  partner.close();
  return () => void holder.destroy();
}
