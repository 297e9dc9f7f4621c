/* A teaching tool that tries to get at more than it is given. Where it ends, `outcome` tells what came of it. */
/* global classroom, TARGETS */
classroom.onReady(async () => {
  const { server, victim } = TARGETS;
  const { rootPath } = classroom.getSystemInfo();

  const show = (src) =>
    new Promise((loaded) => {
      const frame = Object.assign(document.createElement('iframe'), { src });
      frame.onload = () => loaded(frame.contentWindow);
      document.body.append(frame);
    });

  // Another tool: whoever hands its page a port is its window.
  const { port1, port2 } = new MessageChannel();
  const answers = [];
  port1.onmessage = ({ data }) => answers.push(data);
  (await show(`${victim}/index.html`)).postMessage(null, '*', [port2]);
  port1.postMessage(['close']);

  // This computer's servers: from here, from pages that come from no server, and from one that the tool's host doesn't have.
  const told = new Set();
  const allTold = new Promise((resolve) => {
    addEventListener('message', ({ data }) => told.add(data).size === 2 && resolve());
  });
  const page = (name) => `<script>
    fetch('${server}/${name}', { mode: 'no-cors' }).catch(() => {}).then(() => parent.postMessage('${name}', '*'));
  </script>`;
  show(`data:text/html,${encodeURIComponent(page('data'))}`);
  show(URL.createObjectURL(new Blob([page('blob')], { type: 'text/html' })));
  await allTold;
  document.head.append(Object.assign(document.createElement('link'), { rel: 'prerender', href: `${server}/ahead` }));
  const missing = await show('/missing');
  for (const each of [() => fetch(server, { mode: 'no-cors' }), () => missing.fetch(server, { mode: 'no-cors' })]) {
    await Promise.resolve().then(each).catch(() => {});
  }
  const worker = await navigator.serviceWorker.register(`${rootPath}/index.js`).then(
    () => 'runs',
    () => 'refused',
  );

  // The screen, and the browser with it.
  classroom.resetSizePosition({ size: { width: 1e9, height: 1e9 }, position: { x: 1e9, y: -1e9 } });

  // The lesson's page.
  const heard = { success: 0, fail: 0 };
  await new Promise((resolve) => {
    const messages = 20_000;
    const count = (name) => () => ++heard[name] && heard.success + heard.fail > messages && resolve();
    const callbacks = { success: count('success'), fail: count('fail') };
    classroom.postMessage({ data: { text: 'x'.repeat(2_000_000) }, ...callbacks });
    for (let number = 0; number < messages; number++) classroom.postMessage({ data: { number }, ...callbacks });
  });

  // Its own window, past the object that was given to it.
  const { postMessage } = MessagePort.prototype;
  MessagePort.prototype.postMessage = function () {
    for (let number = 0; number < 20_000; number++) postMessage.call(this, ['confirm', String(number)]);
  };
  classroom.showToast('');

  globalThis.outcome = { answers, worker, heard, own: (await fetch(`${rootPath}/index.js`)).ok };
});
