import { defaultBothAvatarUrl, defaultCaregiverAvatarUrl, defaultSeniorAvatarUrl } from '#stores/links/careCircle.ts';
import type { Media } from '#stores/records/types.ts';

type Roles = { isSenior: boolean; isCaregiver: boolean };

/** The picture of a new member who brought none along. */
export function defaultPhoto({ isSenior, isCaregiver }: Roles): Media {
  const [fileName, downloadUrl] =
    isSenior && isCaregiver
      ? ['default-both', defaultBothAvatarUrl]
      : isCaregiver
        ? ['default-caregiver', defaultCaregiverAvatarUrl]
        : ['default-senior', defaultSeniorAvatarUrl];
  return {
    id: crypto.randomUUID(),
    createdAt: new Date(),
    fileName,
    fileTypeCode: 'photo',
    fileExtension: 'png',
    fileSizeInBytes: 0,
    downloadUrl,
    sortOrderId: 0
  };
}
