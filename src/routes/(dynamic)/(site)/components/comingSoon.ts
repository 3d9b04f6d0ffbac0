/** For ways to the app that the build knows no address for. */
export const comingSoon = { label: 'Coming soon', colors: 'bg-gray-200 text-gray-700' };

export async function tellComingSoon(name: string): Promise<void> {
  const { toast } = await import('svelte-sonner');
  toast.info(`${name} is not available yet. Coming soon!`);
}
