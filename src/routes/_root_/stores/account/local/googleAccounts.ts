import { mount, unmount } from 'svelte';
import GoogleAccountChooser from './GoogleAccountChooser.svelte';

/** Stands in for Google's own window, which needs the internet. Gives an identity token, or null for none. */
export function chooseLocalGoogleAccount(): Promise<string | null> {
  return new Promise((resolve) => {
    const chooser = mount(GoogleAccountChooser, {
      target: document.body,
      props: {
        onChoose(idToken: string | null) {
          resolve(idToken);
          void unmount(chooser);
        }
      }
    });
  });
}
