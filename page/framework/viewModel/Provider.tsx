import type { ReactNode } from 'react';
import type { ProviderListener } from './providerListener';
import { useViewModel } from './useViewModel';

interface ProviderProps<ViewModel> {
  create: () => ViewModel;
  render: (viewModel: ViewModel) => ReactNode;
}

/** `useViewModel` as an element, for a view that is put together without a component of its own. */
export function Provider<ViewModel extends ProviderListener>({ create, render }: ProviderProps<ViewModel>): ReactNode {
  return render(useViewModel(create));
}
