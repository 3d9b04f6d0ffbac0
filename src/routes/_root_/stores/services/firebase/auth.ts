export {
  createUserWithEmailAndPassword,
  EmailAuthProvider,
  GoogleAuthProvider,
  onAuthStateChanged,
  reauthenticateWithCredential,
  reauthenticateWithPhoneNumber,
  RecaptchaVerifier,
  signInAnonymously,
  signInWithCredential,
  signInWithEmailAndPassword,
  signInWithPhoneNumber,
  signInWithPopup,
  browserPopupRedirectResolver,
  signOut,
  updatePassword,
  updateProfile
} from 'firebase/auth';
export { auth, sessionUnderWay } from './app.ts';
