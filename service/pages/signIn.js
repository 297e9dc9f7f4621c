// The client's bridge. Its functions may answer at once or with a promise.
const bridge = globalThis.__orvane_pc_login;
const loginParams = (async () => bridge?.getLoginParams())().catch(() => null);
const { dataset } = document.querySelector('main');

function show(id) {
  for (const form of document.forms) form.hidden = form.id !== id;
  document.title = document.querySelector(`#${id} h1`).textContent;
}

function fail(form, message, field) {
  form.querySelector('[role=alert]').textContent = message;
  for (const input of form.querySelectorAll('input')) input.setAttribute('aria-invalid', String(input.name === field));
  const place = form.elements[field] ?? form.querySelector('[type=submit]');
  place.focus();
  // What is typed next takes the place of what was wrong.
  place.select?.();
}

async function send(form) {
  const params = await loginParams;
  if (!params) return { error: dataset.noClient };
  const response = await fetch(form.id, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({
      ...Object.fromEntries(new FormData(form)),
      sign: params.sign,
      language: document.documentElement.lang,
    }),
  });
  const answer = await response.json();
  if (answer.sessionId) await bridge.setLoginResult(answer);
  return answer;
}

for (const form of document.forms) {
  form.addEventListener('submit', async (event) => {
    event.preventDefault();
    const button = form.querySelector('[type=submit]');
    if (button.disabled) return;
    button.disabled = true;
    form.querySelector('[role=alert]').textContent = '';
    const answer = await send(form).catch(() => ({}));
    // The client takes the page away now.
    if (answer.sessionId) return;
    button.disabled = false;
    fail(form, answer.error ?? dataset.failed, answer.field);
  });
}

for (const button of document.querySelectorAll('[data-show]')) {
  button.addEventListener('click', () => {
    show(button.dataset.show);
    document.querySelector(`#${button.dataset.show} input`).focus();
  });
}

for (const button of document.querySelectorAll('[data-account]')) {
  button.addEventListener('click', () => {
    const form = document.forms['sign-in'];
    show(form.id);
    form.elements.account.value = button.dataset.account;
    form.elements.password.value = dataset.password;
    form.querySelector('[type=submit]').focus();
  });
}

// Where the person goes on as soon as the client shows the page.
document.querySelector('#sign-in input').focus();
