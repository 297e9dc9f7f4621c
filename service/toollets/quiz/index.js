/* Asks the students to choose a letter and counts their answers. */
/* global classroom */
(() => {
  const TEXTS = {
    en: ['Quiz', 'Choices', 'Ask the students', 'End the question', 'Answers: ', 'The question could not be sent.'],
    zh: ['小测验', '选项数', '向学生提问', '结束提问', '回答人数：', '问题发送失败。'],
    ar: ['اختبار', 'الخيارات', 'اسأل الطلاب', 'إنهاء السؤال', 'الإجابات: ', 'تعذر إرسال السؤال.'],
  };
  const LETTERS = 'ABCDEF';

  const view = document.createElement('main');
  view.className = 'quiz';
  view.innerHTML =
    '<h1></h1><label><span></span><select></select></label><ul></ul><p role="status"></p><button type="button"></button>';
  const [title, choices, select, list, status, button] = ['h1', 'span', 'select', 'ul', 'p', 'button'].map((tag) =>
    view.querySelector(tag),
  );
  for (let count = 2; count <= LETTERS.length; count++) select.add(new Option(String(count), String(count)));
  select.value = '4';

  let texts = TEXTS.en;
  /** The running question, and how often each letter was chosen. */
  let question;
  let answers = 0;

  function draw() {
    title.textContent = texts[0];
    choices.textContent = texts[1];
    button.textContent = question ? texts[3] : texts[2];
    select.disabled = Boolean(question);
    status.textContent = texts[4] + answers;
    for (const item of list.children) {
      const count = Number(item.dataset.count);
      item.querySelector('meter').value = answers ? count / answers : 0;
      item.querySelector('output').textContent = String(count);
    }
  }

  function speak(locale) {
    const language = locale.slice(0, 2);
    texts = TEXTS[language] || TEXTS.en;
    document.documentElement.lang = TEXTS[language] ? language : 'en';
    document.documentElement.dir = language === 'ar' ? 'rtl' : 'ltr';
    draw();
  }

  function ask(toolId) {
    const options = [...LETTERS.slice(0, Number(select.value))];
    question = { id: crypto.randomUUID() };
    answers = 0;
    list.replaceChildren(
      ...options.map((letter) => {
        const item = document.createElement('li');
        item.dataset.letter = letter;
        item.dataset.count = '0';
        const name = document.createElement('span');
        name.textContent = letter;
        const meter = document.createElement('meter');
        meter.ariaLabel = letter;
        item.append(name, meter, document.createElement('output'));
        return item;
      }),
    );
    classroom.popupStudentInput({
      meta: { toolId, to: 'students', target: 'AnswerBoard', action: 'open', type: 'select', mode: 'single', options, timeLimit: '60000' },
      data: { questionId: question.id },
      fail: () => {
        question = undefined;
        draw();
        classroom.showToast(texts[5]);
      },
    });
  }

  classroom.onStudentInput(({ data }) => {
    if (!question || data.questionId !== question.id) return;
    answers++;
    for (const letter of [data.selected].flat()) {
      const item = [...list.children].find((each) => each.dataset.letter === letter);
      if (item) item.dataset.count = String(Number(item.dataset.count) + 1);
    }
    draw();
  });
  classroom.onLanguageChange(speak);
  classroom.onReady(({ toolId }) => {
    const { rootPath, locale } = classroom.getSystemInfo({ toolId });
    const style = document.createElement('link');
    style.rel = 'stylesheet';
    style.href = `${rootPath}/index.css`;
    document.head.append(style);
    button.addEventListener('click', () => {
      if (question) {
        classroom.closeStudentInput({ meta: { toolId }, data: { questionId: question.id } });
        question = undefined;
      } else {
        ask(toolId);
      }
      draw();
    });
    speak(locale);
    document.getElementById('app').append(view);
  });
})();
