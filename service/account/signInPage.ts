import type { LanguageCode } from '@/langs/languageList';
import { groupIn } from '../langs';
import { escapeHtml } from '../pages/page';
import { READY_MADE_PASSWORD, type Account } from '../record';

interface Field {
  name: string;
  label: string;
  hint?: string;
  attributes: string;
}

/** `id` is also the address that the form's fields are sent to. */
function form(id: string, title: string, fields: Field[], action: string, other: string, hidden = ''): string {
  const inputs = fields.map(({ name, label, hint, attributes }) => {
    const key = `${id}-${name}`;
    return `<label for="${key}">${escapeHtml(label)}</label>
<input id="${key}" name="${name}" ${attributes} aria-describedby="${hint ? `${key}-hint ` : ''}${id}-error">
${hint ? `<p class="hint" id="${key}-hint">${escapeHtml(hint)}</p>` : ''}`;
  });
  return `<form id="${id}" method="post" novalidate ${hidden}>
<h1>${escapeHtml(title)}</h1>
${inputs.join('\n')}
<p role="alert" id="${id}-error"></p>
<button type="submit">${escapeHtml(action)}</button>
<p class="other">${other}</p>
</form>`;
}

export function signInPage(language: LanguageCode, friends: Account[]): string {
  const texts = groupIn(language, 'account');
  const change = (question: string, id: string, label: string) =>
    `${escapeHtml(question)} <button type="button" data-show="${id}">${escapeHtml(label)}</button>`;
  const people = friends.map(
    ({ id, name, nickname }) => `<li><button type="button" data-account="${escapeHtml(name)}">
<img src="portraits/${id}.svg" alt="" width="40" height="40">
<span>${escapeHtml(nickname)}<small>${escapeHtml(name)}</small></span>
</button></li>`,
  );
  const account = (hint?: string) => ({
    name: 'account',
    label: texts.account,
    hint,
    attributes: 'autocomplete="username" autocapitalize="none" spellcheck="false" dir="auto" maxlength="40"',
  });
  const data = { password: READY_MADE_PASSWORD, 'no-client': texts.noClient, failed: texts.failed };
  return `<main ${Object.entries(data).map(([name, value]) => `data-${name}="${escapeHtml(value)}"`).join(' ')}>
<div class="forms">
${form(
  'sign-in',
  texts.signInTitle,
  [account(), { name: 'password', label: texts.password, attributes: 'type="password" autocomplete="current-password"' }],
  texts.signIn,
  change(texts.isNew, 'create', texts.create),
)}
${form(
  'create',
  texts.createTitle,
  [
    {
      name: 'nickname',
      label: texts.nickname,
      hint: texts.nicknameHint,
      attributes: 'autocomplete="nickname" dir="auto" maxlength="20"',
    },
    account(texts.accountHint),
    {
      name: 'password',
      label: texts.password,
      hint: texts.passwordHint,
      attributes: 'type="password" autocomplete="new-password"',
    },
  ],
  texts.create,
  change(texts.hasAccount, 'sign-in', texts.signIn),
  'hidden',
)}
</div>
<aside aria-labelledby="friends">
<h2 id="friends">${escapeHtml(texts.friends)}</h2>
<p>${escapeHtml(texts.friendsText.replace('{0}', READY_MADE_PASSWORD))}</p>
<ul>
${people.join('\n')}
</ul>
</aside>
</main>`;
}
