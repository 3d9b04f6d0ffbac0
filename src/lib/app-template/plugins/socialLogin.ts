import { registerPlugin } from '@capacitor/core';

interface SocialLoginPlugin {
  initialize(options: {
    google: { webClientId: string };
    facebook: { appId: string; clientToken: string };
  }): Promise<void>;
  /** Without an `idToken` the user backed out. */
  login(options: { provider: 'google'; options: object }): Promise<{ result?: { idToken?: string | null } }>;
}

/** The phone's own account chooser. Native only. */
export const SocialLogin = registerPlugin<SocialLoginPlugin>('SocialLogin');
