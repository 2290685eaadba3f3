/** Of a voice message: `00:06`, rounded up. */
export function formatSecond(seconds: number): string {
  const whole = Math.max(Math.ceil(seconds), 0);
  return [Math.floor(whole / 60), whole % 60].map((part) => String(part).padStart(2, '0')).join(':');
}

/** Of a video: `1:05`, rounded down. */
export function formatDuration(seconds: number): string {
  return `${Math.floor(seconds / 60)}:${String(Math.floor(seconds % 60)).padStart(2, '0')}`;
}
