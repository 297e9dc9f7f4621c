/* Asks the students for a letter, a few words, pictures or the visit of a page, and gathers their answers. */
/* global classroom, KINDS, TEXTS */
(() => {
  const LETTERS = 'ABCDEF';

  const view = document.createElement('main');
  view.className = 'quiz';
  view.innerHTML =
    '<h1></h1><select class="kind"></select><label class="count"><span></span><select></select></label>' +
    '<label class="url"><span></span><input type="url"></label><ul></ul><p role="status"></p><button type="button"></button>';
  const [title, kind, count, url, list, status, button] = ['h1', '.kind', '.count', '.url', 'ul', 'p', 'button'].map((place) =>
    view.querySelector(place),
  );
  for (const name of KINDS) kind.add(new Option('', name));
  const [choices, address] = [count.lastChild, url.lastChild];
  for (let many = 2; many <= LETTERS.length; many++) choices.add(new Option(String(many), String(many)));
  choices.value = '4';
  address.value = 'https://';

  let tool;
  let texts = TEXTS.en_US;
  /** The running question. */
  let question;
  let answers = 0;

  /** In the digits of the language. */
  const written = (number) => number.toLocaleString(document.documentElement.lang);

  function draw() {
    title.textContent = texts.title;
    kind.ariaLabel = texts.title;
    for (const option of kind.options) option.textContent = texts[option.value];
    for (const option of choices.options) option.textContent = written(Number(option.value));
    count.firstChild.textContent = texts.count;
    url.firstChild.textContent = texts.url;
    count.hidden = !['select', 'multi'].includes(kind.value);
    url.hidden = kind.value !== 'link';
    button.textContent = question ? texts.end : texts.ask;
    for (const field of [kind, choices, address]) field.disabled = Boolean(question);
    status.textContent = texts.answers.replace('{0}', written(answers));
    for (const item of list.querySelectorAll('[data-letter]')) {
      const chosen = Number(item.dataset.count);
      item.querySelector('meter').value = answers ? chosen / answers : 0;
      item.querySelector('output').textContent = written(chosen);
    }
  }

  function speak(locale) {
    const { lang, dir, ...own } = TEXTS[locale] ?? TEXTS.en_US;
    texts = own;
    Object.assign(document.documentElement, { lang, dir });
    draw();
  }

  function letterItem(letter) {
    const item = document.createElement('li');
    item.dataset.letter = letter;
    item.dataset.count = '0';
    const name = document.createElement('span');
    name.textContent = letter;
    const meter = document.createElement('meter');
    meter.ariaLabel = letter;
    item.append(name, meter, document.createElement('output'));
    return item;
  }

  function ask() {
    const isChoice = !count.hidden;
    const options = isChoice ? [...LETTERS.slice(0, Number(choices.value))] : [];
    question = { id: crypto.randomUUID(), kind: kind.value };
    answers = 0;
    list.replaceChildren(...options.map(letterItem));
    const data = { questionId: question.id };
    const fail = () => {
      question = undefined;
      draw();
      classroom.showToast(texts.failed);
    };
    if (question.kind === 'link') {
      classroom.popupStudentNavigator({ meta: { toolId: tool, url: address.value }, data, fail });
      return;
    }
    const type = isChoice ? 'select' : question.kind;
    const mode = question.kind === 'multi' ? 'multi' : 'single';
    const meta = { toolId: tool, to: 'students', target: 'AnswerBoard', action: 'open', type, timeLimit: '60000' };
    classroom.popupStudentInput({ meta: isChoice ? { ...meta, mode, options } : meta, data, fail });
  }

  function end() {
    const message = { meta: { toolId: tool }, data: { questionId: question.id } };
    if (question.kind === 'link') classroom.closeStudentNavigator(message);
    else classroom.closeStudentInput(message);
    question = undefined;
  }

  /** Other than letters, each answer is a line of its own. */
  function show({ value, fileInfos = [] }) {
    const item = document.createElement('li');
    if (value !== undefined) item.textContent = String(value);
    for (const { file, extension, name } of [fileInfos].flat()) {
      const picture = new Image();
      picture.alt = String(name);
      picture.src = `data:image/${encodeURIComponent(extension)};base64,${file}`;
      item.append(picture);
    }
    if (item.hasChildNodes()) list.append(item);
  }

  classroom.onStudentInput(({ data }) => {
    if (!question || data.questionId !== question.id) return;
    answers++;
    for (const letter of new Set([data.selected ?? []].flat())) {
      const item = [...list.children].find((each) => each.dataset.letter === letter);
      if (item) item.dataset.count = String(Number(item.dataset.count) + 1);
    }
    show(data);
    draw();
  });
  classroom.onLanguageChange(speak);
  classroom.onClose(() => {
    if (question) end();
    classroom.close();
  });
  classroom.onReady(({ toolId }) => {
    tool = toolId;
    const { rootPath, locale } = classroom.getSystemInfo({ toolId });
    const style = document.createElement('link');
    style.rel = 'stylesheet';
    style.href = `${rootPath}/index.css`;
    document.head.append(style);
    kind.addEventListener('change', draw);
    button.addEventListener('click', ({ detail }) => {
      // Some people press everything twice: that asks once.
      if (detail > 1) return;
      if (question) end();
      else ask();
      draw();
    });
    speak(locale);
    document.getElementById('app').append(view);
  });
})();
