/*
 * Draws the onboarding's call to action, as a real button or as a link that opens in a new tab,
 * both with the text before the optional icon.
 */
import type { ComponentProps, ReactNode } from 'react';
import { classNames } from '@/framework/controls/classNames';
import './OnboardingHoverButton.css';

interface Face {
  text: string;
  icon?: ReactNode;
}

interface OnboardingHoverButtonProps extends Face, ComponentProps<'button'> {
  /** "light" stands on the intro's dark scene. */
  variant?: 'brand' | 'light';
}

export function OnboardingHoverButton({
  text,
  icon,
  variant = 'brand',
  className,
  ...attributes
}: OnboardingHoverButtonProps) {
  // The rest props come last, so a caller can replace the default type; className is taken out
  // first and joins the base classes instead.
  return (
    <button
      type="button"
      className={classNames('vz-onboarding-hover-button', `is-${variant}`, className)}
      {...attributes}
    >
      {text}
      {icon}
    </button>
  );
}

/** A link to an outside page that looks like the button. */
export function OnboardingHoverLink({ text, icon, ...attributes }: Face & ComponentProps<'a'>) {
  return (
    <a className="vz-onboarding-hover-button is-brand" target="_blank" rel="noopener noreferrer" {...attributes}>
      {text}
      {icon}
    </a>
  );
}
