// Apps to recommend to a device without a browser or a file manager. The language service keeps them among its texts.
import { builtInStrings } from '../../src/lib/multi/texts/builtInStrings.ts';

const apps = [
  { group: 'BROWSERS', code: 'plain', name: 'Plain Browser', about: 'Small and quick.', abis: 'unlimited' },
  { group: 'BROWSERS', code: 'sofa', name: 'Sofa Browser', about: 'Large letters.', abis: 'armeabi_v7a,arm64_v8a' },
  { group: 'BROWSERS', code: 'desk', name: 'Desk Browser', about: 'For another processor.', abis: 'x86_64' },
  { group: 'FILE_MANAGERS', code: 'drawer', name: 'File Drawer', about: 'Finds your downloads.', abis: 'unlimited' }
];

export const recommendedApps = ['TV', 'MOBILE', 'TABLET', 'WEB']
  .flatMap((kind) =>
    apps.map(({ group, code, name, about, abis }) => ({
      fullKey: `TOVIRA._RECOMMENDED_${group}.ACTIVE_${kind}.${code}`,
      body:
        `<div data-name="${name}" data-app-code="com.example.${code}" data-supported-abis="${abis}" ` +
        `data-icon-url="/favicon.svg" data-site-url="https://example.com/${code}" data-available-on-google-play>` +
        `<img src="/favicon.svg" alt=""><p><strong>${name}</strong><br>${about}</p></div>`
    }))
  )
  .map((record, index) => ({ ...builtInStrings[0]!, ...record, id: builtInStrings.length + index + 1 }));
