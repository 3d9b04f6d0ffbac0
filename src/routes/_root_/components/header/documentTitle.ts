import { paths } from '#navigation/paths.ts';

/** The router reads it out to screen readers after each navigation. */
export const toDocumentTitle = (pageName?: string) => (pageName ? `${pageName} – Tovira` : 'Tovira');

/** The names of the app's own pages are in `titles.ts`, which visitors don't wait for. */
export const visitorPageNames: Record<string, string> = {
  [paths.members]: 'Welcome',
  [paths.login]: 'Login',
  [paths.loginEmail]: 'Login with Email',
  [paths.loginPhone]: 'Login with Phone',
  [paths.forgotPassword]: 'Forgot Password',
  [paths.newPassword]: 'New Password',
  [paths.register]: 'Register',
  [paths.registerEmail]: 'Register with Email',
  [paths.registerPhone]: 'Register with Phone',
  [paths.roleSelection]: 'Select Your Role'
};
