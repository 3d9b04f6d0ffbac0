import { minLength, object, refine, string } from 'zod/mini';

export const changePasswordRules = object({
  old: string().check(minLength(1, 'Old password is required')),
  new: string().check(minLength(6, 'New password must be at least 6 characters')),
  confirm: string()
}).check(refine((values) => values.confirm === values.new, { path: ['confirm'], error: "Passwords don't match" }));
