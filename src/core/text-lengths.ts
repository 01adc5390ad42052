/** So many letters a text may have at most: its field takes no more, and the service refuses what is longer. */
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
};
