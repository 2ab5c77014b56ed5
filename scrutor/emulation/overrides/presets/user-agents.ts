/** What the list shows, and what the browser says of itself. No two rows have the same text: a row is found by it. */
export type UserAgentPreset = readonly [title: string, userAgent: string];

/** The browsers have frozen these parts of their texts, so they are the same for every version and model. */
const windows = 'Windows NT 10.0; Win64; x64';
const mac = 'Macintosh; Intel Mac OS X 10_15_7';
const linux = 'X11; Linux x86_64';
const android = 'Linux; Android 10; K';

const iPhone = 'iPhone; CPU iPhone OS 18_1 like Mac OS X';
const iPad = 'iPad; CPU OS 18_1 like Mac OS X';

const tokens537 = (platform: string, products: string) =>
  `Mozilla/5.0 (${platform}) AppleWebKit/537.36 (KHTML, like Gecko) ${products}`;
const tokens605 = (platform: string, products: string) =>
  `Mozilla/5.0 (${platform}) AppleWebKit/605.1.15 (KHTML, like Gecko) ${products}`;
const gecko = (platform: string, engineVersion = '20100101') =>
  `Mozilla/5.0 (${platform}; rv:133.0) Gecko/${engineVersion} Firefox/133.0`;

/** The browsers that phones and tablets come with. */
export const stockBrowsers = {
  iPhone: tokens605(iPhone, 'Version/18.1 Mobile/15E148 Safari/604.1'),
  iPadMini: tokens605(iPad, 'Version/18.1 Mobile/15E148 Safari/604.1'),
  /** The larger iPads ask for pages as a Mac does. */
  mac: tokens605(mac, 'Version/18.1 Safari/605.1.15'),
  androidPhone: tokens537(android, 'Chrome/131.0.0.0 Mobile Safari/537.36'),
  androidTablet: tokens537(android, 'Chrome/131.0.0.0 Safari/537.36'),
  galaxyPhone: tokens537(android, 'SamsungBrowser/27.0 Chrome/125.0.0.0 Mobile Safari/537.36'),
  galaxyTablet: tokens537(linux, 'SamsungBrowser/27.0 Chrome/125.0.0.0 Safari/537.36'),
  windows: tokens537(windows, 'Chrome/131.0.0.0 Safari/537.36 Edg/131.0.0.0'),
};

export const userAgents: readonly UserAgentPreset[] = [
  ['Chrome — 131 — Windows', tokens537(windows, 'Chrome/131.0.0.0 Safari/537.36')],
  ['Chrome — 131 — Mac', tokens537(mac, 'Chrome/131.0.0.0 Safari/537.36')],
  ['Chrome — 131 — Linux', tokens537(linux, 'Chrome/131.0.0.0 Safari/537.36')],
  ['Chrome — 131 — Android phone', stockBrowsers.androidPhone],
  ['Chrome — 131 — Android tablet', stockBrowsers.androidTablet],
  ['Chrome — 131 — iPhone', tokens605(iPhone, 'CriOS/131.0.6778.73 Mobile/15E148 Safari/604.1')],
  ['Edge — 131 — Windows', stockBrowsers.windows],
  ['Edge — 131 — Mac', tokens537(mac, 'Chrome/131.0.0.0 Safari/537.36 Edg/131.0.0.0')],
  ['Edge — 131 — Android phone', tokens537(android, 'Chrome/131.0.0.0 Mobile Safari/537.36 EdgA/131.0.0.0')],
  ['Firefox — 133 — Windows', gecko(windows)],
  ['Firefox — 133 — Mac', gecko('Macintosh; Intel Mac OS X 10.15')],
  ['Firefox — 133 — Linux', gecko(linux)],
  ['Firefox — 133 — Android phone', gecko('Android 14; Mobile', '133.0')],
  ['Firefox — 133 — Android tablet', gecko('Android 14; Tablet', '133.0')],
  ['Firefox — 133 — iPhone', tokens605(iPhone, 'FxiOS/133.0 Mobile/15E148 Safari/605.1.15')],
  ['Opera — 115 — Windows', tokens537(windows, 'Chrome/130.0.0.0 Safari/537.36 OPR/115.0.0.0')],
  ['Opera — 115 — Mac', tokens537(mac, 'Chrome/130.0.0.0 Safari/537.36 OPR/115.0.0.0')],
  ['Safari — 18 — Mac', stockBrowsers.mac],
  ['Safari — 18 — iPhone', stockBrowsers.iPhone],
  ['Safari — 18 — iPad mini', stockBrowsers.iPadMini],
  ['Samsung Internet — 27 — Android phone', stockBrowsers.galaxyPhone],
  ['Samsung Internet — 27 — Android tablet', stockBrowsers.galaxyTablet],
];
