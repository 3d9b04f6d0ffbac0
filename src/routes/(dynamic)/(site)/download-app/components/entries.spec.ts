import { expect, test, vi } from 'vitest';
import { appendCampaignParameters, readCampaign } from './campaign.ts';
import { DOWNLOAD_STORE_ENTRIES, isAvailable } from './entries.ts';

vi.mock('$app/env/public', async (original) => ({
  ...(await original<object>()),
  PUBLIC_APP_CODE: 'com.example.app',
  PUBLIC_APP_STORE_URL: 'https://apple.example/app',
  PUBLIC_GOOGLE_PLAY_URL: 'https://play.example/details',
  PUBLIC_SITE_URL: 'https://site.example/'
}));

test.each([
  ['', 'utm_source=qr_tv&utm_medium=qr&utm_campaign=tovira_app'],
  ['?utm_medium=print&utm_source=clinic&utm_campaign=', 'utm_source=clinic&utm_medium=print&utm_campaign=tovira_app'],
  ['?utm_source=a%26id%3Db%23c+d&id=x', 'utm_source=a%26id%3Db%23c%20d&utm_medium=qr&utm_campaign=tovira_app']
])('a build with addresses opens three ways, and each carries the campaign of %j', (search, parameters) => {
  const links = DOWNLOAD_STORE_ENTRIES.filter(isAvailable).map(({ href }) =>
    appendCampaignParameters(href, readCampaign(search))
  );
  expect(links).toEqual([
    `https://play.example/details?id=com.example.app&${parameters}`,
    `https://site.example/downloads/com.example.app.apk?${parameters}`,
    `/members/?${parameters}`
  ]);
});
