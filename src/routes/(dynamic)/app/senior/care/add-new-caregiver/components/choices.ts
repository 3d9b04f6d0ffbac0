import { toPermissions } from '#page/access/permissions.ts';
import { accessPresets, getRelationshipIcon } from '#stores/links/careCircle.ts';
import type { AccessLevelCode, CustomPermissions } from '#stores/records/types.ts';

/** What a senior decides before linking. It travels between the two pages in their addresses. */
export interface Choices {
  relationship: string;
  accessLevelCode: AccessLevelCode;
  customPermissions: CustomPermissions;
}

function parse(text: string | null): unknown {
  try {
    return JSON.parse(text ?? '');
  } catch {
    return null; // No permissions, then.
  }
}

/** Anybody can write an address, so whatever is none of our values counts as not chosen. */
export function readChoices(query: Pick<URLSearchParams, 'get'>): Choices {
  const relationship = query.get('relationship') ?? '';
  return {
    relationship: getRelationshipIcon(relationship) ? relationship : '',
    accessLevelCode: accessPresets.find(({ code }) => code === query.get('accessLevel'))?.code ?? '',
    customPermissions: toPermissions(parse(query.get('customPermissions')))
  };
}

/** Close family starts with full access, unless a level is chosen already. */
export function withProposedLevel(choices: Choices): Choices {
  const isCloseFamily = ['son', 'daughter', 'spouse-partner'].includes(choices.relationship);
  return isCloseFamily && !choices.accessLevelCode ? { ...choices, accessLevelCode: 'full-account-manager' } : choices;
}
