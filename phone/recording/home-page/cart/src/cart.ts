/** The visitor's cart: what lies in it, and what it costs. */
function openCart(badge: HTMLElement, currency: string, vatRate: number) {
  const cart: Cart = { lines: [], total: 0, coupon: 'WELCOME10' };
  const discounts: Record<string, number> = { WELCOME10: 0.1, SPRING: 0.15 };
  const freeShippingFrom = 150;

  /** Puts a product into the cart and shows the new total. */
  function addToCart(product: Product, quantity: number): void {
    const line: Line = { product, quantity };
    cart.lines.push(line);

    const count = cart.lines.length;
    cart.total = totalOf(cart.lines);
    badge.textContent = `${count} in the cart: ${cart.total} ${currency}`;
    reserve(line);
  }

  function totalOf(lines: Line[]): number {
    let sum = 0;
    for (const line of lines) {
      sum += priceOf(line);
    }
    // A coupon that has run out is worth nothing.
    const discount = discounts[cart.coupon] ?? 0;
    return Math.round(sum * (1 - discount) * 100) / 100;
  }

  function priceOf(line: Line): number {
    const net = line.product.price * line.quantity;
    return net * (1 + vatRate);
  }

  /** Nobody else can buy what lies in a cart. */
  function reserve(line: Line): void {
    const left = line.product.inStock - line.quantity;
    if (left < 0) {
      throw new RangeError(`Only ${line.product.inStock} left of ${line.product.name}`);
    }
    line.product.inStock = left;
  }

  function shippingCost(): number {
    if (cart.total >= freeShippingFrom) {
      return 0;
    }
    return 4.9;
  }

  function removeFromCart(productId: number): void {
    cart.lines = cart.lines.filter(line => line.product.id !== productId);
    cart.total = totalOf(cart.lines);
  }

  /** The button shows its tick first; the sums follow. */
  function onClick(button: HTMLElement): void {
    const product: Product = JSON.parse(button.dataset.product ?? '{}');
    button.classList.add('added');
    setTimeout(addToCart, 0, product, 2);
  }

  return { onClick, removeFromCart, shippingCost };
}

interface Product {
  id: number;
  name: string;
  price: number;
  inStock: number;
}

interface Line {
  product: Product;
  quantity: number;
}

interface Cart {
  lines: Line[];
  total: number;
  coupon: string;
}
