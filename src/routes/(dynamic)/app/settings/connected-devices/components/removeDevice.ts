import { get } from 'svelte/store';
import { toast } from 'svelte-sonner';
import { createToviraDeleteDialog, createToviraWarningDialog } from '#lib/multi/stores/dialog.ts';
import { logout } from '#stores/account/signInAndOut.ts';
import { unlinkSeniorFromDevice } from '#stores/devices/linkedDevices.ts';
import { currentDeviceId, linkedDevices } from '#stores/records/declarations.ts';
import type { DeviceRecord } from '#stores/records/types.ts';
import { boldName } from '#ui/texts/formattedText.ts';
import { entryOf, findType, isMaster, sayWhose, typeOf } from './devices.ts';

type Question = { title: string; description: string; yes?: string };

interface Removal {
  device: DeviceRecord;
  seniorId: string;
  /** The list and the page of a device ask in different words. */
  from: 'list' | 'page';
  /** Not called when the user is signed out with the device. */
  onremoved?: () => void;
  onfailure?: (error: unknown) => void;
}

const isThisDevice = (device: DeviceRecord) => device.deviceId === get(currentDeviceId);

function questionsFor({ device, seniorId, from }: Removal): Question[] {
  const unnamed = from === 'list' && !findType(device) ? 'this device' : typeOf(device).label;
  const name = boldName(sayWhose(entryOf(device, seniorId)?.deviceName || unnamed));
  const final = {
    title: 'Final Confirmation',
    description: `This is your last chance to keep ${name}. Do you really want to proceed with the deletion?`,
    yes: 'Yes, Delete Permanently'
  };
  if (!isMaster(device, seniorId)) {
    const description = `Are you sure you want to delete ${name}? This action cannot be undone.`;
    return [{ title: 'Delete Device', description }, final];
  }
  const title = 'Delete Master Device';
  if (from === 'page') {
    const description = `${name} is a Master device. Removing it means you will lose primary alert control on this device. Are you sure?`;
    return [{ title, description }, final];
  }
  const note = isThisDevice(device)
    ? '<br><br><b>Note:</b> This will automatically log you out of your current session.'
    : '';
  const description = `Are you sure you want to delete ${name}? This is a Master device. This action cannot be undone.`;
  return [{ title, description: description + note }];
}

function isLastMaster({ device, seniorId }: Removal): boolean {
  const others = get(linkedDevices).filter(({ deviceId }) => deviceId !== device.deviceId);
  return isMaster(device, seniorId) && !others.some((other) => isMaster(other, seniorId));
}

function explainLastMaster({ from }: Removal): void {
  createToviraWarningDialog({
    title: 'Master Device Required',
    description:
      'You cannot deactivate this Master device because it is the last one active. To ensure your safety, at least one device must be set as Master. Please designate another device as Master before deactivating this one.',
    recommendation:
      from === 'list'
        ? 'We recommend using your mobile phone as the Master device so you can respond from anywhere (e.g., the bathroom) to stop alerts on all other TVs.'
        : undefined
  });
}

async function deleteDevice(removal: Removal): Promise<void> {
  const { device, seniorId, onremoved, onfailure } = removal;
  const progress = toast.loading('Deleting device...');
  try {
    if (!(await unlinkSeniorFromDevice(device.deviceId, seniorId, { keepsMaster: true }))) {
      toast.dismiss(progress);
      return explainLastMaster(removal);
    }
  } catch (error) {
    toast.error("Couldn't remove device. Please try again.", { id: progress });
    return onfailure?.(error); // Reported where it happened.
  }
  toast.success('Device removed successfully.', { id: progress });
  if (isThisDevice(device) && isMaster(device, seniorId)) await logout().catch((error) => onfailure?.(error));
  else onremoved?.();
}

/** Asks, and takes the device from the senior. */
export function removeDevice(removal: Removal, [question, ...further] = questionsFor(removal)): void {
  // Before each step: the other master may go while a question is open.
  if (isLastMaster(removal)) return explainLastMaster(removal);
  if (!question) return void deleteDevice(removal);
  const { title, description, yes = 'Yes, Delete' } = question;
  createToviraDeleteDialog({
    title,
    description,
    deleteDialog: { isIconVisible: true, cancelButtonMessage: 'No, Keep', continueButtonMessage: yes },
    callback: () => removeDevice(removal, further)
  });
}
