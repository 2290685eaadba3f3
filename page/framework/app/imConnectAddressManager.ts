/** Tells the IM client where to connect, and moves on to the next address when one has dropped the connection. */
export class ImConnectAddressManager {
  #addresses: string[] = [];
  #used = false;
  readonly #getConnectAddrs: () => Promise<string[]>;

  constructor(getConnectAddrs: () => Promise<string[]>) {
    this.#getConnectAddrs = getConnectAddrs;
  }

  /** Delivers nothing when the service names no address, and fails with it; the next call asks again. */
  readonly connectAddrCallback = async (deliver: (address: string) => void): Promise<void> => {
    if (this.#addresses.length === 0) this.#addresses = (await this.#getConnectAddrs()).filter(Boolean);
    const [address] = this.#addresses;
    if (!address) return;
    this.#used = true;
    deliver(address);
  };

  rotateAfterDisconnect(): void {
    if (!this.#used || this.#addresses.length < 2) return;
    this.#addresses.push(...this.#addresses.splice(0, 1));
    this.#used = false;
  }
}
