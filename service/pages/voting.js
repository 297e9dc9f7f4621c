// The client's bridge; without the client the page can't tell who votes.
const bridge = globalThis.NestaroObject;
const main = document.querySelector('main');
const status = document.querySelector('[role=status]');
const texts = JSON.parse(main.dataset.texts);

/** The page's own address with another route. */
const addressOf = (name, values) => `${location.href.split('#')[0]}#/${name}?${new URLSearchParams(values)}`;
const goTo = (name, values) => bridge.launchPage(addressOf(name, values));

async function ask(path, question) {
  const response = await fetch(`voting/${path}`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ ...question, authorization: JSON.parse(bridge.getAuthorization()) }),
  });
  if (!response.ok) throw new Error(`${path}: ${response.status}`);
  return response.json();
}

function element(name, fields = {}, ...children) {
  const made = Object.assign(document.createElement(name), fields);
  made.append(...children);
  return made;
}

const button = (text, onclick) => element('button', { type: 'button', textContent: text, onclick });

/** Says when something fails, and lets it be tried again. True when it hasn't. */
async function attempt(work) {
  status.textContent = '';
  try {
    await work();
    return true;
  } catch {
    status.textContent = texts.failed;
    return false;
  }
}

/** Milliseconds until what didn't come is asked for again. */
const PAUSE = 5_000;

const views = {
  async list({ groupId }) {
    const votes = await ask('list', { groupId });
    const entries = votes.map(({ id, question }) =>
      element('li', {}, element('button', { type: 'button', dir: 'auto', textContent: question, onclick: () => goTo('detail', { groupId, contentKey: id }) })),
    );
    return [
      votes.length ? element('ul', {}, ...entries) : element('p', { textContent: texts.none }),
      button(texts.create, () => goTo('create', { groupId })),
    ];
  },

  create({ groupId }) {
    // Blanks alone are nothing.
    const onchange = ({ target }) => (target.value = target.value.trim());
    const field = (label, name) => element('label', {}, label, element('input', { name, required: true, maxLength: 200, dir: 'auto', onchange }));
    const answers = element('div', {}, field(`${texts.answer} 1`, 'answer'), field(`${texts.answer} 2`, 'answer'));
    const more = button(texts.add, () => {
      answers.append(field(`${texts.answer} ${answers.childElementCount + 1}`, 'answer'));
      answers.lastChild.querySelector('input').focus();
      more.hidden = answers.childElementCount >= 10;
    });
    more.className = 'plain';
    const form = element('form', {}, field(texts.question, 'question'), answers, more, element('button', { textContent: texts.start }));
    // Sent again unchanged, because the answer was lost or a button pressed twice, it is still one vote.
    let requestId = crypto.randomUUID();
    form.addEventListener('input', () => (requestId = crypto.randomUUID()));
    form.addEventListener('submit', (event) => {
      event.preventDefault();
      const given = new FormData(form);
      void attempt(async () => {
        const { id } = await ask('start', { groupId, requestId, question: given.get('question'), answers: given.getAll('answer') });
        goTo('detail', { groupId, contentKey: id });
      });
    });
    return [form];
  },

  detail: async ({ contentKey: id }) => voteView(await ask('detail', { id })),
};

function voteView({ id, question, answers, counts, chosen }) {
  const title = element('h1', { dir: 'auto', textContent: question });
  if (chosen !== null) {
    const all = counts.reduce((sum, count) => sum + count, 0);
    const rows = answers.map((answer, at) =>
      element(
        'li',
        { className: at === chosen ? 'chosen' : '' },
        element('bdi', { textContent: answer }),
        element('span', { textContent: texts.votes.replace('{0}', counts[at].toLocaleString(document.documentElement.lang)) }),
        element('meter', { max: all, value: counts[at], ariaLabel: answer }),
      ),
    );
    return [title, element('ul', { className: 'result' }, ...rows)];
  }
  const choices = answers.map((answer, at) =>
    element('label', { className: 'choice' }, element('input', { type: 'radio', name: 'answer', value: at, required: true }), element('bdi', { textContent: answer })),
  );
  const form = element('form', {}, ...choices, element('button', { textContent: texts.vote }));
  form.addEventListener('submit', (event) => {
    event.preventDefault();
    const answer = Number(new FormData(form).get('answer'));
    void attempt(async () => main.replaceChildren(...voteView(await ask('vote', { id, answer }))));
  });
  return [title, form];
}

/** How often something was to be shown: only the newest counts. */
let turns = 0;

/** A bubble leads to the list with the key of one vote. */
async function show() {
  const turn = ++turns;
  const [, name = 'list', query = ''] = /^#\/(\w+)\??(.*)$/.exec(location.hash) ?? [];
  const values = Object.fromEntries(new URLSearchParams(query));
  const view = name === 'list' && values.contentKey ? 'detail' : name;
  document.title = texts[view] ?? texts.list;
  bridge.enableAction('gohome', addressOf('list', { groupId: values.groupId }));
  const hasCome = await attempt(async () => {
    const content = await (views[view] ?? views.list)(values);
    if (turn !== turns) return;
    main.replaceChildren(...content);
    // Who has pressed a button here goes on at once.
    if (document.hasFocus()) main.querySelector('input[required]:not([type=radio])')?.focus();
  });
  if (!hasCome) setTimeout(() => turn === turns && show(), PAUSE);
}

addEventListener('hashchange', show);
void show();
