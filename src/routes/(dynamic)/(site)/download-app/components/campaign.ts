/** The TV's QR code has no query, so these count whoever scans it. */
const defaults = { utm_source: 'qr_tv', utm_medium: 'qr', utm_campaign: 'tovira_app' };

export type Campaign = typeof defaults;

export function readCampaign(search: string): Campaign {
  const query = new URLSearchParams(search);
  return Object.fromEntries(Object.entries(defaults).map(([key, value]) => [key, query.get(key) || value])) as Campaign;
}

export function appendCampaignParameters(address: string, campaign: Campaign): string {
  const parameters = Object.entries(campaign).map(([key, value]) => `${key}=${encodeURIComponent(value)}`);
  return `${address}${address.includes('?') ? '&' : '?'}${parameters.join('&')}`;
}
