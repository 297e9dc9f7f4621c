import { client, startFramework } from '@/framework/renderer';
import { connect } from '@/platform/runtime/renderer';
import { ECHO, RESULT } from '../messages';
import { median } from '../report';

const ROUNDS = 25;
/** Calls one after the other; the page's clock is too coarse for a single one. */
const AWAITED = 500;
const IN_FLIGHT = 5000;

const TEXT = 'See you at the lesson tomorrow, and bring your notes';
/** What a call with this text sends. */
const MESSAGE = JSON.stringify(['ask', IN_FLIGHT, ECHO.name, [[[ECHO.name, IN_FLIGHT, 'invoke', 'echo'], [TEXT]]]]);

const page = await connect();
startFramework(page);
const service = client.getService(ECHO);
const socket = new WebSocket(page.handed.address as string);
await new Promise((resolve) => (socket.onopen = resolve));

/** Sends the bare message some times at once and ends with the last echo. */
function bareEcho(count: number): Promise<void> {
  return new Promise((resolve) => {
    let left = count;
    socket.onmessage = () => --left || resolve();
    for (let sent = 0; sent < count; sent++) socket.send(MESSAGE);
  });
}

async function oneByOne(call: () => Promise<unknown>): Promise<void> {
  for (let done = 0; done < AWAITED; done++) await call();
}

const WORK: Record<string, () => Promise<unknown>> = {
  call: () => oneByOne(() => service.echo(TEXT)),
  bareCall: () => oneByOne(() => bareEcho(1)),
  flight: () => Promise.all(Array.from({ length: IN_FLIGHT }, () => service.echo(TEXT))),
  bareFlight: () => bareEcho(IN_FLIGHT),
};

const times: Record<string, number[]> = {};
for (let round = 0; round < ROUNDS; round++) {
  for (const [name, work] of Object.entries(WORK)) {
    const start = performance.now();
    await work();
    (times[name] ??= []).push(performance.now() - start);
  }
}
const result = Object.fromEntries(Object.entries(times).map(([name, values]) => [name, median(values)]));
page.send(RESULT, { ...result, call: result.call! / AWAITED, bareCall: result.bareCall! / AWAITED });
