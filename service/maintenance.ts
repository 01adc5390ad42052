import type { Database } from './database.ts';
import { noteChange } from './items/item.ts';
import { Settlement } from './items/settlement.ts';

/** Checks and repairs that those start by hand who look after the service. */

export function listItemCodes(db: Database): number[] {
  return db.all<{ itemCode: number }>('SELECT itemCode FROM items ORDER BY itemCode').map(({ itemCode }) => itemCode);
}

interface Share {
  costsCode: number;
  split: string;
}

/** Works out anew who owes what in an item. Names the costs that count, and those that nobody shares. */
export function settleAgain(db: Database, itemCode: number): { processedCostCodes: number[]; failedCodes: number[] } {
  db.results.delete(itemCode);
  const costs = db.all<Share>('SELECT costsCode, split FROM costs WHERE itemCode = ? AND costType < 99', itemCode);
  const members = db.all<{ userCode: number }>('SELECT userCode FROM members WHERE itemCode = ?', itemCode);
  const known = new Set(members.map(({ userCode }) => userCode));
  const isShared = ({ split }: Share): boolean => {
    const sharers = JSON.parse(split) as number[];
    return sharers.length > 0 && sharers.every((userCode) => known.has(userCode));
  };
  new Settlement(db, itemCode).getCostsPerPersonAsObject();
  const codes = (rows: Share[]): number[] => rows.map(({ costsCode }) => costsCode);
  return {
    processedCostCodes: codes(costs.filter(isShared)),
    failedCodes: codes(costs.filter((cost) => !isShared(cost))),
  };
}

/** An item is where it was left last. Answers how many were thought to be elsewhere. */
export function mendPositions(db: Database): number {
  const sql = `SELECT itemCode, places.lat, places.lng FROM places JOIN items USING (itemCode)
    WHERE placeCode = (SELECT max(placeCode) FROM places AS last WHERE last.itemCode = items.itemCode)
      AND (items.lat IS NOT places.lat OR items.lng IS NOT places.lng)`;
  return db.change((rev) => {
    const wrong = db.all<{ itemCode: number; lat: number; lng: number }>(sql);
    for (const { itemCode, lat, lng } of wrong) {
      db.run('UPDATE items SET lat = ?, lng = ? WHERE itemCode = ?', lat, lng, itemCode);
      noteChange(db, itemCode, rev, 'location');
    }
    return wrong.length;
  });
}
