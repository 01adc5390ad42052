/**
 * The pictures of the preview account. The client names the files in its demonstration data, and the service draws
 * them: each file with the drawing that it shows.
 */
export const previewPictures = {
  item: {
    'itemPicture_demo_camper.jpg': 'van',
    'itemPicture_194_1_20130318210754.jpg': 'boat',
    'itemPicture_195_1_20130318210817.jpg': 'flat',
    'itemPicture_196_1_20130318210837.jpg': 'studio',
    'itemPicture_197_1_20130318211054.jpg': 'plane',
    'itemPicture_198_1_20130318211241.jpg': 'sport',
    'itemPicture_199_1_20130318211315.jpg': 'tent',
    'itemPicture_200_1_20130318211359.jpg': 'holiday-flat',
    'itemPicture_350_1_20130902181522.jpg': 'tools',
    'itemPicture_350_2_20130902181540.jpg': 'tools',
    'itemPicture_1441_1_20140611093005.jpg': 'games',
    'itemPicture_1574_1_20140820120117.png': 'guitar',
    'itemPicture_103_1_20130225101833.jpg': 'studio',
    'itemPicture_103_2_20130225101850.jpg': 'mixing-desk',
    'itemPicture_103_3_20130225101912.jpg': 'guitar',
    'itemPicture_139_1_20130307164401.no-filename': 'camera',
    'itemPicture_139_2_20130307164423.no-filename': 'holiday-flat',
    'itemPicture_139_3_20130307164447.no-filename': 'boat',
  },
  user: {
    'itemPicture___20130318205759.jpg': 'person-tom',
    'itemPicture___20130318203012.jpg': 'person-ines',
    'itemPicture___20130318203140.jpg': 'person-ruth',
    'itemPicture___20130318203355.jpg': 'person-yuki',
    'itemPicture___20130318203521.jpg': 'person-paul',
    'itemPicture___20130318203648.jpg': 'person-noor',
  },
} as const;

/** Whom the account belongs to. */
export const previewUser = { name: 'Paul', picture: 'itemPicture___20130318205759.jpg' } as const;

/**
 * The file names themselves, as a union taken from the keys of the table. A new line in `item`
 * extends it without a change here, and a misspelt literal name doesn't compile. A name that is
 * only known as a string has to be checked against the table before it fits this type.
 */
export type PreviewItemPicture = keyof typeof previewPictures.item;
/**
 * The same for the pictures of people. These names begin with "itemPicture" as well, so the prefix
 * doesn't tell the two groups apart, only the table does: 'itemPicture_194_1_20130318210754.jpg'
 * is a key of `item` and is refused here.
 */
export type PreviewUserPicture = keyof typeof previewPictures.user;
