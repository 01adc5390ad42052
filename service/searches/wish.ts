/*
 * Provides the search for public items in its `wish` mode.
 */
import { searchPublicItems } from '../items/public-items.ts';

export default searchPublicItems('wish');
