import { clsx, type ClassValue } from 'clsx';
import { twMerge } from 'tailwind-merge';

/** Joins class names; of two utilities for the same property the later one wins. */
export function mergeClasses(...classes: ClassValue[]): string {
  return twMerge(clsx(classes));
}
