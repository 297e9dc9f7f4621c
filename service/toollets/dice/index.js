/* Throws a die and tells the students what it shows. */
/* global classroom, TEXTS */
(() => {
  /** The set dots of each face, by their places in a square of three by three. */
  const FACES = [[4], [0, 8], [0, 4, 8], [0, 2, 6, 8], [0, 2, 4, 6, 8], [0, 2, 3, 5, 6, 8]];

  const view = document.createElement('main');
  view.className = 'dice';
  view.innerHTML = `<div role="img">${'<i></i>'.repeat(9)}</div><button type="button"></button><p role="status"></p>`;
  const [die, button, status] = view.children;
  let texts = TEXTS.en_US;

  function show(value) {
    die.ariaLabel = String(value);
    [...die.children].forEach((dot, place) => dot.classList.toggle('is-set', FACES[value - 1].includes(place)));
  }

  function speak(locale) {
    const { lang, dir, ...own } = TEXTS[locale] ?? TEXTS.en_US;
    texts = own;
    Object.assign(document.documentElement, { lang, dir });
    button.textContent = texts.roll;
    status.textContent = '';
  }

  classroom.onLanguageChange(speak);
  classroom.onReady(({ toolId }) => {
    const { rootPath, locale } = classroom.getSystemInfo({ toolId });
    const style = document.createElement('link');
    style.rel = 'stylesheet';
    style.href = `${rootPath}/index.css`;
    document.head.append(style);
    button.addEventListener('click', () => {
      const value = 1 + Math.floor(6 * Math.random());
      show(value);
      status.textContent = '';
      classroom.postMessage({
        meta: { toolId, to: 'students' },
        data: { value },
        success: ({ studentsTotal }) => (status.textContent = texts.told.replace('{0}', studentsTotal.toLocaleString(document.documentElement.lang))),
        fail: () => (status.textContent = texts.failed),
      });
    });
    show(6);
    speak(locale);
    document.getElementById('app').append(view);
  });
})();
