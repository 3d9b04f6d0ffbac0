import { loadRealtimeDb } from '../services/backend.ts';
import { whenLoaded } from '../services/listen.ts';

const source = '[_root_/stores/presence]';

let isRunning = false;

/** Marks in the database, as long as the connection lasts, that somebody has the app open on a device. */
export function startPresence(uid: string, deviceId: string): () => void {
  if (isRunning) return () => {};
  isRunning = true;
  console.log(source, `Setting up presence for userId=${uid}, deviceId=${deviceId}`);

  const stop = whenLoaded(loadRealtimeDb, (service) => {
    const { realtimeDb, ref, onDisconnect, onValue, remove, serverTimestamp, set } = service;
    const path = `/presence/${uid}/devices/${deviceId}`;
    let isStopped = false;
    let leave = () => {};
    const stopListening = onValue(ref(realtimeDb, '.info/connected'), async (snapshot) => {
      if (snapshot.val() !== true) return;
      // Each connection has a mark of its own: the end of another tab's, or of a line that broke off, takes away only that.
      const node = ref(realtimeDb, `${path}/${crypto.randomUUID()}`);
      leave = () => void remove(node).catch(() => {}); // Refused after a sign-out; the end of the connection removes it.
      try {
        // Registered first: a node that nobody removes would say "online" for ever.
        await onDisconnect(node).remove();
        if (isStopped) return;
        await set(node, serverTimestamp());
        console.log(source, `Presence ONLINE at ${path}`);
      } catch (error) {
        console.warn(source, 'onDisconnect registration failed:', error);
      }
    });
    return () => {
      isStopped = true;
      stopListening();
      leave();
    };
  });
  let isOwn = true;
  return () => {
    if (!isOwn) return;
    isOwn = false;
    isRunning = false;
    stop();
  };
}
