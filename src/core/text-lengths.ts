/**
 * So many letters a text may have at most: its field takes no more, and the service refuses what is longer. Line breaks
 * don't count.
 */
export const MOST_LETTERS = {
  userName: 45,
  itemName: 25,
  itemInfo: 256,
  itemTag: 45,
  /** Of a booking, an expense or a trip. */
  recordInfo: 256,
  noteTitle: 40,
  noteInfo: 512,
  /** In a chat or below a note. */
  message: 512,
  groupName: 45,
  groupDescription: 256,
  checkListName: 25,
  checkListEntry: 100,
  /** Of a promotion: its title and its button. */
  promotionTitle: 25,
  promotionText: 256,
};

/** These two numbers stand in texts, too. */
export const SHORTEST_PASSWORD = 4;
/** Of the code that confirms an address or a new password. */
export const CODE_DIGITS = 3;
