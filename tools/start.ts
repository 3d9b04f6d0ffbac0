// `npm start`: the production build and the local backend on one port, in one process.
import { buildApp, keepBuild } from './build.ts';
import './endWithParent.ts';

process.env.BUILD_FOLDER = buildApp();
setInterval(keepBuild, 60 * 60 * 1000, process.env.BUILD_FOLDER).unref();
const { runBackend } = await import('../backend/main.ts');
await runBackend();
