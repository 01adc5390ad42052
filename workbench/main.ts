/**
 * The workbench shows components by themselves, in all their states. It isn't part of what is built for users.
 *
 *     npx vite --port 5300      then open /workbench.html; beside another server, add --bypass-lock
 *
 * To add a view, add `workbench/views/<name>.ts` and nothing else. It exports what fills the page:
 *
 *     import { Button } from '../../src/base/button.ts';
 *     import type { Stage } from '../stage.ts';
 *
 *     export default ({ show, log }: Stage) => {
 *       show('plain', Button.create({ text: 'Pay', handler: () => log('paid') }));
 *     };
 *
 * It stands at `workbench.html?view=<name>`; `&lang=de` (fr, es) shows it in another language.
 */
import '../src/base/tokens.css';
import '../src/base/base.css';
import './workbench.css';
import table from '../service/texts/texts.tsv?raw';
import { markup, setContent } from '../src/base/markup.ts';
import type { LanguageCode } from '../src/core/protocol.ts';
import { AppRes } from '../src/core/texts.ts';
import { createStage, type Stage } from './stage.ts';

type View = { default: (stage: Stage) => unknown };

const views = Object.fromEntries(
  Object.entries(import.meta.glob<View>('./views/*.ts')).map(([path, load]) => [nameOf(path), load]),
);
const query = new URLSearchParams(location.search);

loadTexts(query.get('lang') ?? 'en');
await showView(query.get('view') ?? '');

function nameOf(path: string): string {
  return path.replace(/^.*\/|\.ts$/g, '');
}

function loadTexts(language: string): void {
  const [header = [], ...rows] = table.split(/\r?\n/).map((row) => row.split('\t'));
  const column = Math.max(header.indexOf(language), header.indexOf('en'));
  const lang = Object.fromEntries(rows.map((row) => [row[0], row[column] ?? '']));
  AppRes.load({ lang, langCode: (column - header.indexOf('en') + 1) as LanguageCode, version: 'workbench' });
}

async function showView(name: string): Promise<void> {
  const load = views[name];
  if (!load) {
    showList();
    return;
  }
  document.title = `${name} – workbench`;
  const { default: build } = await load();
  await build(createStage(document.body));
}

function showList(): void {
  const links = Object.keys(views)
    .sort()
    .map((name) => markup`<li><a href="?view=${name}">${name}</a></li>`);
  setContent(document.body, markup`<main class="workbench-list"><h1>Workbench</h1><ul>${links}</ul></main>`);
}
