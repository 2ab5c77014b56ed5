import { stockBrowsers } from './user-agents.ts';

/** No two rows have the same name. The screen is written as it is stored: physical width, height, and pixel ratio. */
export type DevicePreset = readonly [name: string, userAgent: string, metrics: string];

const { iPhone, iPadMini, mac, androidPhone, androidTablet, galaxyPhone, galaxyTablet, windows } =
  stockBrowsers;

/** Upright. A new user finds the first one chosen. */
export const phones: readonly DevicePreset[] = [
  ['Apple iPhone 15, 16', iPhone, '1179x2556x3'],
  ['Apple iPhone 11 / XR', iPhone, '828x1792x2'],
  ['Apple iPhone 11 Pro / XS', iPhone, '1125x2436x3'],
  ['Apple iPhone 11 Pro Max / XS Max', iPhone, '1242x2688x3'],
  ['Apple iPhone 12, 13, 14', iPhone, '1170x2532x3'],
  ['Apple iPhone 13 Pro Max / 14 Plus', iPhone, '1284x2778x3'],
  ['Apple iPhone 15 Pro Max / 16 Plus', iPhone, '1290x2796x3'],
  ['Apple iPhone 16 Pro', iPhone, '1206x2622x3'],
  ['Apple iPhone 16 Pro Max', iPhone, '1320x2868x3'],
  ['Apple iPhone SE (2020, 2022)', iPhone, '750x1334x2'],
  ['Google Pixel 3a', androidPhone, '1080x2220x2.75'],
  ['Google Pixel 4', androidPhone, '1080x2280x2.75'],
  ['Google Pixel 4 XL', androidPhone, '1440x3040x3.5'],
  ['Google Pixel 4a, 5', androidPhone, '1080x2340x2.75'],
  ['Google Pixel 6 Pro', androidPhone, '1440x3120x3.5'],
  ['Google Pixel 6, 7, 8', androidPhone, '1080x2400x2.625'],
  ['Google Pixel 9', androidPhone, '1080x2424x2.625'],
  ['Huawei P30', androidPhone, '1080x2340x3'],
  ['OnePlus Nord', androidPhone, '1080x2400x2.625'],
  ['Samsung Galaxy A52', galaxyPhone, '1080x2400x2.625'],
  ['Samsung Galaxy A54, A55', galaxyPhone, '1080x2340x2.8125'],
  ['Samsung Galaxy S10', galaxyPhone, '1440x3040x4'],
  ['Samsung Galaxy S20', galaxyPhone, '1440x3200x4'],
  ['Samsung Galaxy S21', galaxyPhone, '1080x2400x3'],
  ['Samsung Galaxy S22, S23, S24', galaxyPhone, '1080x2340x3'],
  ['Samsung Galaxy S24 Ultra', galaxyPhone, '1440x3120x3.75'],
  ['Samsung Galaxy S9', galaxyPhone, '1440x2960x4'],
  ['Xiaomi Redmi 9A', androidPhone, '720x1600x2'],
  ['Xiaomi Redmi Note 11, 12', androidPhone, '1080x2400x2.75'],
];

/** On their long side. */
export const tablets: readonly DevicePreset[] = [
  ['Apple iPad (2021)', mac, '2160x1620x2'],
  ['Apple iPad (2022) / iPad Air 11', mac, '2360x1640x2'],
  ['Apple iPad Pro 11 (2022)', mac, '2388x1668x2'],
  ['Apple iPad Pro 11 (2024)', mac, '2420x1668x2'],
  ['Apple iPad Pro 12.9 / iPad Air 13', mac, '2732x2048x2'],
  ['Apple iPad Pro 13 (2024)', mac, '2752x2064x2'],
  ['Apple iPad mini (2021, 2024)', iPadMini, '2266x1488x2'],
  ['Google Pixel Tablet', androidTablet, '2560x1600x2'],
  ['Microsoft Surface Pro 7', windows, '2736x1824x2'],
  ['Microsoft Surface Pro 8, 9', windows, '2880x1920x2'],
  ['Samsung Galaxy Tab A8', galaxyTablet, '1920x1200x1.5'],
  ['Samsung Galaxy Tab S7, S8, S9', galaxyTablet, '2560x1600x2.125'],
];
