import { expect, test } from 'vitest';
import { toShape } from './toShape.ts';

test.each([
  ['M128,64H256v-32Z', 'move to 50% 25%,hline to 100%,vline by -12.5%,close'],
  // Numbers run into each other, and a command stands once for several steps.
  ['m64-32,.64.64-128,0', 'move by 25% -12.5%,line by 0.25% 0.25%,line by -50% 0%'],
  ['c0,32,64,0,128,256S32,64,0,0', 'curve by 50% 100% with 0% 12.5%/25% 0%,smooth to 0% 0% with 12.5% 25%'],
  ['q32,0,64,64t128,0', 'curve by 25% 25% with 12.5% 0%,smooth by 50% 0%'],
  ['A64,32,45,1,0,128,0', 'arc to 50% 0% of 25% 12.5% rotate 45deg large ccw']
])('the path %s is cut out as %s', (path, steps) => {
  expect(toShape(path)).toBe(`shape(from 0 0,${steps})`);
});
