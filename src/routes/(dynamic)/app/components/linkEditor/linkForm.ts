import type { Problems } from '#lib/multi/utils/findProblems.ts';
import { linkSwitches, linkViews, type LinkEdit, type LinkSide } from '#stores/links/linkEdits.ts';
import type { AccessLevelCode, CustomPermissions, ProfileLink } from '#stores/records/types.ts';
import { permissionToggles, toPermissions } from '../access/permissions.ts';

/** Who edits, and whose description: the four pages of the editor. */
export type LinkPage = Pick<LinkEdit, 'side' | 'view'>;

/** A page has only the fields that it writes. */
export interface LinkValues {
  title: string;
  notes: string;
  isActive: boolean;
  relationship?: string;
  access?: { level: AccessLevelCode; permissions: CustomPermissions };
}

export const linkLimits = { title: 50, notes: 500 };

export const otherSide = (side: LinkSide): LinkSide => linkSwitches[side].other;

export function toLinkValues(link: ProfileLink, { side, view }: LinkPage): LinkValues {
  const access = { level: link.accessLevelCode ?? '', permissions: toPermissions(link.customPermissions) };
  return {
    title: link[linkViews[view].title] ?? '',
    notes: link[linkViews[view].notes] ?? '',
    isActive: !link[linkSwitches[side].flag],
    ...(view === 'caregiver' && { relationship: link.relationship ?? '' }),
    ...(view === 'caregiver' && side === 'senior' && { access })
  };
}

/** In the order of the fields on the screen. */
export function findLinkProblems({ relationship, title, notes, access }: Omit<LinkValues, 'isActive'>): Problems {
  return {
    ...(relationship === '' && { relationship: 'Relationship is required' }),
    ...(title.length > linkLimits.title && { title: `Title cannot exceed ${linkLimits.title} characters` }),
    ...(notes.length > linkLimits.notes && { notes: `Notes cannot exceed ${linkLimits.notes} characters` }),
    ...(access?.level === '' && { accessLevel: 'Access level is required' })
  };
}

/**
 * The words as they stand; of the switch, the level and the permissions only what this editor changed. `earlier` is what
 * it loaded, and what it has tried to save since: a save that got no answer may have arrived, and must be undone.
 */
export function toLinkEdit(page: LinkPage, values: LinkValues, earlier: LinkValues[]): LinkEdit {
  const ifChanged = <Value>(read: (form: LinkValues) => Value) =>
    earlier.some((form) => read(form) !== read(values)) ? read(values) : undefined;
  const flags = permissionToggles
    .map(({ flag }) => [flag, ifChanged(({ access }) => access?.permissions[flag])])
    .filter(([, isOn]) => isOn !== undefined);
  return {
    ...page,
    title: values.title,
    notes: values.notes,
    relationship: values.relationship,
    isActive: ifChanged(({ isActive }) => isActive),
    accessLevelCode: ifChanged(({ access }) => access?.level),
    permissions: flags.length ? Object.fromEntries(flags) : undefined
  };
}
