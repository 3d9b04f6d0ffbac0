import { fromStore, get } from 'svelte/store';
import { toast } from 'svelte-sonner';
import { overlay, updateSubjectSettings, type Group, type SettingsChange } from '#stores/account/subject.ts';
import { subjectId, subjectProfile } from '#stores/records/declarations.ts';
import type { Profile } from '#stores/records/types.ts';

/** Settings that are saved as they are chosen. A choice shows at once, and goes back when it could not be saved. */
export function createSettingsGroup<Name extends Group>(group: Name, defaults: Profile[Name]) {
  const person = fromStore(subjectProfile);
  let saved = $derived(overlay(defaults, person.current?.[group]));
  let underWay = $state.raw<SettingsChange<Name>[]>([]);
  const shown = $derived(overlay(saved, ...underWay));

  async function write(change: SettingsChange<Name>): Promise<void> {
    const id = get(subjectId);
    underWay = [...underWay, change];
    try {
      await updateSubjectSettings(group, defaults, change);
      // The live profile may follow a moment later.
      if (id === get(subjectId)) saved = overlay(saved, change);
    } finally {
      underWay = underWay.filter((other) => other !== change);
    }
  }

  return {
    get shown() {
      return shown;
    },
    save(change: SettingsChange<Name>): void {
      toast.promise(write(change), {
        loading: 'Saving...',
        success: 'Settings saved!',
        error: 'Failed to save settings.'
      });
    }
  };
}
