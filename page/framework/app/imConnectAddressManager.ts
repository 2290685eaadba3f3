/** Tells the IM client where to connect, and moves on to the next address when one has dropped the connection. */
export class ImConnectAddressManager {
  #addresses: string[] = [];
  /** After the last of them the service is asked anew: it may have moved. */
  #untried: string[] = [];
  #used = false;
  readonly #getConnectAddrs: () => Promise<string[]>;

  constructor(getConnectAddrs: () => Promise<string[]>) {
    this.#getConnectAddrs = getConnectAddrs;
  }

  /** Delivers nothing when the service has never named an address, and fails with it; the next call asks again. */
  readonly connectAddrCallback = async (deliver: (address: string) => void): Promise<void> => {
    if (this.#untried.length === 0) await this.#renew();
    const [address] = this.#untried;
    if (!address) return;
    this.#used = true;
    deliver(address);
  };

  rotateAfterDisconnect(): void {
    if (this.#used) this.#untried.shift();
    this.#used = false;
  }

  /** Without an answer the old addresses stay good, also for an attempt that begins while the service keeps silent. */
  async #renew(): Promise<void> {
    this.#untried = [...this.#addresses];
    try {
      const named = (await this.#getConnectAddrs()).filter(Boolean);
      if (named.length > 0) this.#addresses = named;
      this.#untried = [...this.#addresses];
    } catch (failure) {
      if (this.#addresses.length === 0) throw failure;
    }
  }
}
