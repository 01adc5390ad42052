import { App } from '../../core/app.ts';
import { logError } from '../../core/log.ts';
import type { ClientAnswer, ServerRequest } from '../request.ts';

type Answers = typeof import('./answers.ts');

/**
 * The preview account shows everybody the same demonstration, with dates around today. Its log-in is a real one; what
 * it sees comes from here. Answers nothing when the service's answer stands, as it does for all other accounts.
 */
export function getResponse(request: ServerRequest, answer: ClientAnswer): Promise<ClientAnswer> | undefined {
  if (!isPreview(request)) return undefined;
  const choose = findAnswer(request, answer);
  return choose && loadAnswer(choose, answer);
}

/** Who logs in says so himself; before the service has said who the user is, the stored log-in does. */
function isPreview({ url, params = {} }: ServerRequest): boolean {
  const { previewAccountEmails, userConfig } = App.config;
  const email = toPath(url) === 'account' ? params.email : (userConfig?.email ?? params.uid);
  return previewAccountEmails.includes(String(email));
}

function toPath(url: string): string {
  return url.replace('.php', '');
}

type Choice = (answers: Answers) => ClientAnswer;

function findAnswer({ url, params = {} }: ServerRequest, answer: ClientAnswer): Choice | undefined {
  const { action } = params;
  switch (toPath(url)) {
    case 'account':
      return action === 'init' ? answerStart(answer) : undefined;
    case 'bin/appConfig':
      return answerStart(answer);
    case 'treeData':
      return ({ treeResponse }) => treeResponse();
    case 'chatDataUser':
      return action === 'pullUnReadMessages' ? ({ chatResponse }) => chatResponse() : undefined;
    case 'chatData':
      return ({ chatDataResponse }) => chatDataResponse();
    case 'search':
      return ({ searchResponse }) => searchResponse();
    default:
      return undefined;
  }
}

/** Only who is logged in has a tree, and a failed log-in stays one. */
function answerStart(answer: ClientAnswer): Choice | undefined {
  return answer.success && answer.sync ? ({ accountResponse }) => accountResponse(answer) : undefined;
}

/** The demonstration is loaded by those who see it. */
async function loadAnswer(choose: Choice, answer: ClientAnswer): Promise<ClientAnswer> {
  try {
    return choose(await import('./answers.ts'));
  } catch (error) {
    logError('The demonstration could not be loaded', String(error));
    return answer;
  }
}
