import { defineParams } from '@sveltejs/kit/params';
import { builtKinds } from '#routines/builtKinds.ts';

export const params = defineParams({
  routineKind: (value) => builtKinds.find((kind) => kind === value)
});
