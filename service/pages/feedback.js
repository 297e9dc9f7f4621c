// The client's bridge; without the client the page can't tell who writes.
const bridge = globalThis.NestaroObject;
const main = document.querySelector('main');
const status = document.querySelector('[role=status]');
const form = document.forms[0];

async function send(text, withLogs) {
  let logs;
  if (withLogs) {
    const upload = await bridge.uploadMercatoLog();
    if (upload?.resultCode !== 0) return 'withoutLogs';
    logs = upload.result[0].filename;
  }
  const response = await fetch('feedback', {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ text, logs, authorization: JSON.parse(bridge.getAuthorization()) }),
  });
  return response.ok ? 'thanks' : 'failed';
}

form.addEventListener('submit', async (event) => {
  event.preventDefault();
  const button = form.querySelector('button');
  button.disabled = true;
  status.textContent = '';
  const { text, logs } = Object.fromEntries(new FormData(form));
  const outcome = await send(text, Boolean(logs)).catch(() => 'failed');
  button.disabled = false;
  status.textContent = main.dataset[outcome];
  if (outcome === 'thanks') form.remove();
});
// In frames of another site `autofocus` does nothing.
form.elements.text.focus();
