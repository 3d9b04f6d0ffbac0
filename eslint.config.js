import { fileURLToPath } from 'node:url';
import js from '@eslint/js';
import prettier from 'eslint-config-prettier/flat';
import svelte from 'eslint-plugin-svelte';
import { defineConfig, includeIgnoreFile } from 'eslint/config';
import ts from 'typescript-eslint';
import { oldBrowsers } from './tools/oldBrowsers.ts';

const belowComponents = '@capacitor/|#(components|page)/';

/**
 * Imports point one way. Each folder, and what lies above it or belongs to others.
 * @type {Record<string, string>}
 */
const limits = {
  'src/**': 'firebase/|@capacitor/',
  'src/routes/{_root_,tv}/**': 'firebase/|@capacitor/|#page/',
  'src/lib/multi/**': 'firebase/|@capacitor/|#(lib/app-template|ui|stores|routines|navigation|components|page)/',
  'src/lib/app-template/{plugins,stores,utils}/**': 'firebase/|#(ui|stores|routines|navigation|components|page)/',
  'src/lib/{ui,app-template/components}/**': 'firebase/|@capacitor/|#(stores|routines|navigation|components|page)/',
  'src/routes/_root_/stores/**': belowComponents
};

/** The rooms of the stores, top first. Each imports from those after it only. */
const rooms = ['account', 'alerts', 'links', 'devices', 'routines', 'vitals', 'activity', 'services', 'records'];
rooms.forEach((room, level) => {
  const above = ['index', ...rooms.slice(0, level)].join('|');
  limits[`src/routes/_root_/stores/${room}/**`] = `${belowComponents}|(#stores/|(\\.\\./)+)(${above})(/|\\.ts$)`;
});

const bareImport = {
  selector: 'SvelteAwaitBlock[catch=null] > ImportExpression.expression',
  message: 'Without a network this takes the whole page down: use keepTrying, or a {:catch}.'
};

export default defineConfig(
  includeIgnoreFile(fileURLToPath(new URL('.gitignore', import.meta.url))),
  js.configs.recommended,
  ts.configs.recommended,
  svelte.configs.recommended,
  prettier,
  svelte.configs.prettier,
  {
    languageOptions: {
      parserOptions: { projectService: true, extraFileExtensions: ['.svelte'], parser: ts.parser }
    },
    rules: {
      'no-undef': 'off',
      'svelte/no-navigation-without-resolve': 'off',
      '@typescript-eslint/no-floating-promises': 'error',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_' }]
    }
  },
  Object.entries(limits).map(([folder, names]) => ({
    files: [folder],
    ignores: ['src/dev/**', 'src/service-worker/**', 'src/lib/multi/utils/native.ts'],
    rules: { 'no-restricted-imports': ['error', { patterns: [{ regex: `^(${names})` }] }] }
  })),
  {
    files: ['src/**'],
    ignores: ['**/*.spec.ts'],
    plugins: { house: { rules: { 'old-browsers': oldBrowsers } } },
    rules: { 'house/old-browsers': ['error', { chrome: 111, safari: 16.4 }] }
  },
  { files: ['src/**/*.svelte'], rules: { 'no-restricted-syntax': ['error', bareImport] } },
  {
    files: ['src/routes/**'],
    ignores: ['src/routes/dev/**'],
    rules: {
      'no-restricted-syntax': [
        'error',
        bareImport,
        {
          // A selector can't hold a slash as such.
          selector:
            ':matches(CallExpression[callee.name="goto"] > Literal, SvelteAttribute[key.name="href"] > SvelteLiteral)[value=/^\\u002F/]',
          message: 'Addresses are built in _root_/navigation/paths.ts.'
        }
      ]
    }
  }
);
