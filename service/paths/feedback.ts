import { Refused } from '../calls.ts';
import { seconds } from '../database.ts';
import { identify } from '../identity.ts';
import { openPath } from '../path.ts';

const LONGEST = 200_000;

/** Users' feedback and questions, and the error reports of clients. */
export default openPath('bin/feedback', (call) => {
  const { params, service } = call;
  const [feedback, additionalParams] = [params.text('feedback'), params.value('additionalParams')];
  if (feedback.length > LONGEST || (additionalParams?.length ?? 0) > LONGEST) throw new Refused();
  service.db.insert('feedback', {
    userCode: identify(call)?.user.userCode ?? null,
    type: params.text('type').slice(0, 40),
    feedback,
    additionalParams: additionalParams ?? null,
    createTime: seconds(),
  });
  return { success: true };
});
