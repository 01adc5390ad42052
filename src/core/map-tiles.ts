/** Where the tiles of maps come from when an installation names nobody else, and whom their makers want to be named. */
export const publicTiles = {
  address: 'https://tile.openstreetmap.org/{z}/{x}/{y}.png',
  credit: '© OpenStreetMap contributors',
  creditPage: 'https://www.openstreetmap.org/copyright',
};
