/*
 * Turns the raw message of a failed installation into an error whose text can be shown to a
 * person. Each rule ties a text key to patterns, and `mapInstallError` walks the rules in order,
 * then looks up the words for the key it found. Specific patterns therefore have to stand before
 * broader ones that can occur in the same message.
 */
import { getStringBody } from '#lib/multi/stores/string.ts';

/**
 * Two rules may share a name, as `file_not_found` does, to try further patterns at a later place
 * in the order. No pattern may be empty: an empty partial one would occur in every message and
 * hide all rules after it.
 */
const rule = (name: string, partialMatch: string[], fullMatch: string[] = []) => ({
  key: `SHARED.ACTIONS.INSTALL.${name}`,
  /** Texts that occur in the installer's message. */
  partialMatch,
  /** Texts that are the whole message. */
  fullMatch
});

/** What the system's installer says, and the words for people. The first rule that matches decides. */
export const installErrorRules = [
  rule(
    'cancelled',
    ['INSTALL_FAILED_ABORTED', 'SessionBasedInstallConfirmationActivity was finished by user'],
    ['Installation cancelled.', 'Aborted(message=SessionBasedInstallConfirmationActivity was finished by user)']
  ),
  rule('missing_split', ['INSTALL_FAILED_MISSING_SPLIT']),
  rule('incompatible_detailed', ['INSTALL_FAILED_NO_MATCHING_ABIS']),
  rule('missing_shared_library', ['INSTALL_FAILED_MISSING_SHARED_LIBRARY']),
  rule('downgrade', ['INSTALL_FAILED_VERSION_DOWNGRADE']),
  rule('obb_write_failed', ['OBB inclusion failed']),
  rule('file_not_found', ['No content provider']),
  rule('invalid_file_type', ['Error getting APK metadata']),
  rule('corrupted', ['signatures are inconsistent']),
  rule('security_restricted', ["Can't install packages while in secure FRP"]),
  rule('permission_denied', ['Permission Denied']),
  rule('verification_failed', ['INSTALL_FAILED_VERIFICATION_FAILURE']),
  rule('update_conflict', ['INSTALL_FAILED_UPDATE_INCOMPATIBLE']),
  rule('insufficient_storage', ['Failed to allocate', 'INSUFFICIENT_STORAGE', 'Not enough storage']),
  rule('test_only_build', ['INSTALL_FAILED_TEST_ONLY']),
  rule('buildtype_rejected', ['INSTALL_FAILED_REJECTED_BY_BUILDTYPE']),
  rule('bad_shared_user_id', ['INSTALL_PARSE_FAILED_BAD_SHARED_USER_ID']),
  rule('deprecated_sdk_version', ['INSTALL_FAILED_DEPRECATED_SDK_VERSION']),
  rule('system_interrupted', ['is dead']),
  rule('install_preempted', ['Session relinquished']),
  rule('hyperos_security_block', ['INSTALL_FAILED_HYPEROS_ISOLATION_VIOLATION']),
  rule('direct_install_blocked', ['INSTALL_FAILED_BLOCKED_CROSS_DOWN']),
  rule('file_preparation_failed', ['Failed to prepare Split APKs for installation']),
  rule('unknown_error', [], ['Failed to install APK.', 'NullPointerException']),
  rule('file_not_found', ['FileNotFoundException', 'No such file or directory']),
  rule('invalid_apk', ['INSTALL_FAILED_INVALID_APK']),
  rule('parse_failed_no_certificates', ['INSTALL_PARSE_FAILED_NO_CERTIFICATES']),
  rule('parse_failed_not_apk', [
    'INSTALL_PARSE_FAILED_NOT_APK',
    'Could not parse',
    'Error extracting APK metadata',
    'Failed to parse the APK file'
  ]),
  rule('parse_failed_manifest_malformed', ['INSTALL_PARSE_FAILED_MANIFEST_MALFORMED']),
  rule('duplicate_permission', ['INSTALL_FAILED_DUPLICATE_PERMISSION']),
  rule('parse_failed_unexpected_exception', ['INSTALL_PARSE_FAILED_UNEXPECTED_EXCEPTION']),
  rule('shared_user_incompatible', ['INSTALL_FAILED_SHARED_USER_INCOMPATIBLE']),
  rule('container_error', ['INSTALL_FAILED_CONTAINER_ERROR']),
  rule('internal_error', ['INSTALL_FAILED_INTERNAL_ERROR']),
  rule('resource_alignment', [
    'requires the resources.arsc of installed APKs to be stored uncompressed and aligned on a 4-byte boundary'
  ])
];

/**
 * Returns the error and leaves throwing to the caller.
 */
export function mapInstallError(message: string): Error {
  // Both sides are lowercased, so "failed to allocate 52428800" meets the pattern "Failed to
  // allocate".
  const text = message.toLowerCase();
  // Within a rule either kind of match is enough. "NullPointerException" alone gives
  // `unknown_error`, but "A NullPointerException somewhere" does not, as that pattern must be the
  // whole message.
  const found = installErrorRules.find(
    ({ partialMatch, fullMatch }) =>
      fullMatch.some((whole) => whole.toLowerCase() === text) ||
      partialMatch.some((part) => text.includes(part.toLowerCase()))
  );
  // An empty message matches no rule and ends here too, with the `no_match` text.
  return new Error(getStringBody(found?.key ?? 'SHARED.ACTIONS.INSTALL.no_match'));
}
