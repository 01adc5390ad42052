import type { TemporaryPictureAnswer } from '../../src/core/protocol.ts';
import { Refused } from '../calls.ts';
import { userPath } from '../path.ts';
import { readCropInfo } from '../pictures.ts';

/** Keeps a picture until the record that it belongs to is saved and names it. */
export default userPath('tempPicture', async ({ params, file, service }): Promise<TemporaryPictureAnswer> => {
  const crop = readCropInfo(params.json('cropInfo'));
  const name = file && (await service.pictures.addTemporary(file, crop));
  if (!name) throw new Refused();
  return { success: true, temp_file: name };
});
